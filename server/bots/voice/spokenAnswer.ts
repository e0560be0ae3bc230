/*
 * Produces the bot's words for a call: a fixed greeting, or a model's answer to the newest
 * phrases. The prompt joins the configured character, the earlier transcript and the phrases to be
 * answered. What comes back is stripped of markup, put on one line, freed from a signature and cut
 * to length.
 */
import type { VoiceBotConfig } from '../../../protocol/bots/voiceBot';
import { type DialogueLine, dialoguePrompt, formatLine, oneLine, shorten, withoutSignature } from '../dialogue';
import type { AiProvider } from '../provider/aiProvider';
import { withoutMarkup } from './plainText';
import { genderOf } from './voiceConfig';

/** What somebody has said or typed to the bot. */
export interface Phrase extends DialogueLine {
  speakerId: string;
}

/**
 * One id for each phrase, so somebody who spoke twice is listed twice.
 */
export const speakersOf = (phrases: Phrase[]) => phrases.map(({ speakerId }) => speakerId);

/** Some forty seconds of speech. */
const MAX_SPOKEN_LENGTH = 600;

export function greeting({ name, responseMode }: VoiceBotConfig): string {
  return `Привет! Я ${name}. ${responseMode === 'mention' ? 'Позовите меня по имени, и я отвечу.' : 'Я вас слушаю.'}`;
}

/** One answer to all the `phrases`, as a text that can be read aloud. */
export async function composeSpokenAnswer(
  ai: AiProvider,
  { name, traits, voiceId }: VoiceBotConfig,
  dialogue: { transcript: DialogueLine[]; phrases: Phrase[] },
  signal: AbortSignal,
): Promise<string> {
  const instructions = [
    `Тебя зовут ${name}. Ты участвуешь в голосовом звонке, и твой ответ прочитают вслух.`,
    `Говори о себе в ${genderOf(voiceId) === 'male' ? 'мужском' : 'женском'} роде.`,
    traits && `Твой характер: ${traits}`,
    'Отвечай по-русски, живо и коротко: от одного до трёх предложений, без списков, разметки и эмодзи.',
    'Речь собеседников распознана автоматически, в ней бывают ошибки.',
  ];
  const task = ['Напиши только свою реплику в ответ на это:', ...dialogue.phrases.map(formatLine)].join('\n');
  const answer = await ai.chat(
    speakersOf(dialogue.phrases),
    dialoguePrompt(instructions, dialogue.transcript, task),
    signal,
  );
  // An answer that consists of nothing but markup, such as "---", would be empty here, so it is
  // kept as it came.
  const plain = oneLine(withoutMarkup(answer)) || answer;
  // The signature goes first, so that it takes nothing from the permitted length.
  return shorten(withoutSignature(plain, name), MAX_SPOKEN_LENGTH);
}
