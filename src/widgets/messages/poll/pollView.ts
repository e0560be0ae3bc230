import type { PollData, PollOption } from '../../../../protocol/records';

export interface OptionView extends Required<PollOption> {
  /** Share of all answers. The shares of a poll need not add up to 100. */
  percent: number;
}

export interface PollView {
  options: OptionView[];
  hasVoted: boolean;
  /** Nobody sees how it stands before voting. */
  showsResults: boolean;
}

const countVotes = ({ votesCount, votes }: PollOption) => votesCount ?? votes.length;

export function viewPoll(poll: PollData, currentUserId: string): PollView {
  const sum = poll.options.reduce((total, option) => total + countVotes(option), 0);
  const options = poll.options.map((option) => ({
    ...option,
    votesCount: countVotes(option),
    votedByMe: option.votedByMe ?? option.votes.includes(currentUserId),
    // Multiplied first: 23 / 40 * 100 is 57.49999… in floating point.
    percent: sum > 0 ? Math.round((countVotes(option) * 100) / sum) : 0,
  }));
  const hasVoted = options.some((option) => option.votedByMe);
  return { options, hasVoted, showsResults: hasVoted || poll.closed };
}

export function describeKind({ isAnonymous, isMultiple, closed }: PollData): string {
  return [
    isAnonymous ? 'Анонимный опрос' : 'Публичный опрос',
    isMultiple ? 'Несколько ответов' : 'Один ответ',
    ...(closed ? ['Закрыт'] : []),
  ].join(' • ');
}
