import type { PollData, PollOption } from '../../../protocol/records';

export interface OptionView extends PollOption {
  /** Share of all answers. The shares of a poll need not add up to 100. */
  percent: number;
}

export interface PollView {
  options: OptionView[];
  hasVoted: boolean;
  /** Nobody sees how it stands before voting. */
  showsResults: boolean;
}

export function viewPoll({ options, closed }: PollData): PollView {
  const sum = options.reduce((total, option) => total + option.votesCount, 0);
  const hasVoted = options.some((option) => option.votedByMe);
  return {
    options: options.map((option) => ({
      ...option,
      percent: sum > 0 ? Math.round((option.votesCount / sum) * 100) : 0,
    })),
    hasVoted,
    showsResults: hasVoted || closed,
  };
}

export function describeKind({ isAnonymous, isMultiple, closed }: PollData): string {
  return [
    isAnonymous ? 'Анонимный опрос' : 'Публичный опрос',
    isMultiple ? 'Несколько ответов' : 'Один ответ',
    ...(closed ? ['Закрыт'] : []),
  ].join(' • ');
}
