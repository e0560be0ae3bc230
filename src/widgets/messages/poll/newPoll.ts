import type { PollData } from '../../../../protocol/records';

export const MIN_ANSWERS = 2;
export const MAX_ANSWERS = 10;
export const QUESTION_LENGTH = 250;
export const ANSWER_LENGTH = 100;

/** A line of the dialog. The key keeps its field apart from the others when lines come and go. */
export interface AnswerLine {
  key: number;
  text: string;
}

/** What the dialog holds while it is filled in. */
export interface PollForm {
  question: string;
  answers: AnswerLine[];
  isAnonymous: boolean;
  isMultiple: boolean;
}

/** All that the dialog's screen must not take with it. */
export interface PollWork {
  form: PollForm;
  /** Set while the poll is on its way; aborting calls it off. */
  sending: AbortController | null;
}

export const emptyForm: PollForm = {
  question: '',
  answers: [
    { key: 0, text: '' },
    { key: 1, text: '' },
  ],
  isAnonymous: true,
  isMultiple: false,
};

/** Why the poll cannot be sent yet. */
export function findMissing({ question, answers }: PollForm): string | null {
  if (!question.trim()) return 'Введите вопрос для опроса';
  return hasEnoughAnswers(answers) ? null : 'Укажите как минимум 2 варианта ответа';
}

export function hasEnoughAnswers(answers: readonly AnswerLine[]): boolean {
  return filledTexts(answers).length >= MIN_ANSWERS;
}

function filledTexts(answers: readonly AnswerLine[]): string[] {
  return answers.map(({ text }) => text.trim()).filter(Boolean);
}

export function buildPoll(form: PollForm, now = Date.now()): PollData {
  const options = filledTexts(form.answers).map((text, index) => ({ id: `opt_${now}_${index}`, text }));
  return freshPoll({ ...form, question: form.question.trim(), options }, now);
}

interface AskedPoll extends Pick<PollData, 'question' | 'isAnonymous' | 'isMultiple'> {
  options: readonly { id: string; text: string }[];
}

/** An open poll without votes that asks the same: also what a forwarded poll becomes. */
export function freshPoll({ question, options, isAnonymous, isMultiple }: AskedPoll, now = Date.now()): PollData {
  return {
    id: `poll_${now}_${Math.random().toString(36).slice(2, 7)}`,
    question,
    // No count and no flag: a server that only fills `votes` would hand them back unchanged for ever.
    options: options.map(({ id, text }) => ({ id, text, votes: [] })),
    isAnonymous,
    isMultiple,
    totalVotes: 0,
    closed: false,
  };
}
