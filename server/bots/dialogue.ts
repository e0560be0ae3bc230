import type { ChatMessage } from './provider/aiProvider';

export interface DialogueLine {
  senderName: string;
  text: string;
}

/** A text can't pass for somebody else's line of a dialogue when it has no line breaks. */
export const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim();

export const formatLine = ({ senderName, text }: DialogueLine) => oneLine(`${senderName}: ${text}`);

/** The whole dialogue goes into one message: some providers insist that user and assistant take turns. */
export function dialoguePrompt(instructions: string[], lines: DialogueLine[], task: string): ChatMessage[] {
  return [
    { role: 'system', content: instructions.filter(Boolean).join('\n') },
    { role: 'user', content: ['Разговор:', ...lines.map(formatLine), '', task].join('\n') },
  ];
}

/** Code, which stays as it is; words between two pairs of asterisks; the signs before a heading. */
const CODE_OR_STRESS =
  /```[\s\S]*?(?:```|(?![\s\S]))|`[^`\n]*`|(?<![\p{L}\p{N}*])\*\*(?=\S)([^*\n]+)(?<=\S)\*\*(?![\p{L}\p{N}*])|^#{1,6} +/gmu;

/** Models stress words in spite of their instructions, and a chat would show the signs. */
export function withoutStress(answer: string): string {
  return answer.replace(CODE_OR_STRESS, (found, words) => words ?? (found.startsWith('`') ? found : ''));
}

/** Models tend to sign their answer like the lines they were shown. */
export function withoutSignature(answer: string, name: string): string {
  return (answer.startsWith(`${name}:`) && answer.slice(name.length + 1).trim()) || answer;
}

/** Ends after a sentence where one ends in the second half, and never inside a surrogate pair. */
export function shorten(text: string, longest: number): string {
  if (text.length <= longest) return text;
  const start = text.slice(0, longest - 1).replace(/[\uD800-\uDBFF]$/, '');
  const sentences = /^.*[.!?…](?=\s)/s.exec(start)?.[0] ?? '';
  return sentences.length > longest / 2 ? sentences : `${start}…`;
}
