/*
 * Turns a client's fields into a persona, and personas with remembered lines into prompts. The
 * prompts for an answer and for a topic pass instructions, the talk and a closing task to
 * dialoguePrompt; the one for a character's profile has no talk and is a single user message.
 * Optional parts rest on an empty string being falsy, so an unset field adds no words.
 */
import { BLANK_PERSONA, ROOM_BOT_LIMITS, type RoomBotPersona } from '../../../protocol/bots/roomBot';
import type { Fields } from '../../base/fields';
import { badRequest } from '../../base/refusal';
import { type DialogueLine, dialoguePrompt, formatLine, oneLine } from '../dialogue';
import type { ChatMessage } from '../provider/aiProvider';

/** What was sent, laid over the persona so far. */
export function readPersona(sent: Fields, before = BLANK_PERSONA): RoomBotPersona {
  // A field that wasn't sent keeps its earlier value, while one sent empty clears it.
  const text = (field: 'name' | 'traits' | 'characterSource' | 'characterCard', tooLong: string) =>
    sent.has(field) ? sent.text(field, ROOM_BOT_LIMITS[field], tooLong).trim() : before[field];
  // A missing or empty value falls back to the earlier one. Anything else has to be exactly one of
  // the values, so "always" as an initiative is a bad request.
  function choice<Value extends string>(field: string, values: Value[], fallback: Value): Value {
    const value = values.find((one) => one === (sent.value(field) || fallback));
    if (!value) throw badRequest();
    return value;
  }

  // Measured after trimming and joining into one line, so " Я " counts as one character and is
  // refused. An unsent name is checked again too.
  const name = oneLine(text('name', 'Слишком длинное имя бота'));
  if (name.length < ROOM_BOT_LIMITS.shortestName) throw badRequest('Имя бота должно быть от 2 символов');
  return {
    name,
    traits: text('traits', 'Слишком длинное описание характера'),
    characterSource: text('characterSource', 'Слишком длинное название произведения'),
    characterCard: text('characterCard', 'Слишком длинный профиль персонажа'),
    initiative: choice('initiative', ['low', 'normal', 'high'], before.initiative),
    personaMode: choice('personaMode', ['companion', 'character'], before.personaMode),
  };
}

/** `addressed` are the messages that ask for the bot. Without any, it speaks up by itself. */
export function answerPrompt(persona: RoomBotPersona, lines: DialogueLine[], addressed: DialogueLine[]): ChatMessage[] {
  const instructions = [
    `Тебя зовут ${persona.name}. Ты участник группового чата.`,
    ...describe(persona),
    'Пиши по-русски, как пишут в мессенджере: коротко, обычно от одного до трёх предложений, без разметки.',
  ];
  // The addressed messages are usually among the remembered lines already. Repeating them here
  // tells the model which ones to answer when several have gathered.
  const task =
    addressed.length > 0
      ? ['Напиши только своё сообщение в ответ на это:', ...addressed.map(formatLine)].join('\n')
      : 'К тебе не обращались. Напиши только одно своё короткое сообщение, которое поддержит разговор.';
  return dialoguePrompt(instructions, lines, task);
}

/**
 * An unset part stays in the list as an empty string, since && gives back its left side.
 */
function describe({ personaMode, traits, characterSource, characterCard }: RoomBotPersona): string[] {
  // A companion keeps its character source and card in the database, but they don't reach the
  // model.
  if (personaMode === 'companion') return [traits && `Твой характер: ${traits}`];
  return [
    `Ты играешь этого персонажа${characterSource && ` из «${characterSource}»`} и не выходишь из роли.`,
    characterCard && `Профиль персонажа: ${characterCard}`,
    traits && `Пожелания к роли: ${traits}`,
  ];
}

/**
 * The model is only asked for five words; the caller still joins the reply into one line and cuts
 * it to 80 characters.
 */
export function topicPrompt(lines: DialogueLine[]): ChatMessage[] {
  const task = 'Назови нынешнюю тему разговора по-русски, не больше чем в пяти словах. Напиши только тему.';
  return dialoguePrompt(['Ты кратко называешь тему разговора в чате.'], lines, task);
}

/**
 * Works from bare values instead of a stored persona, so a profile can be written before there is
 * a bot.
 */
export function characterPrompt(name: string, characterSource: string, notes: string): ChatMessage[] {
  const lines = [
    `Составь профиль персонажа «${name}»${characterSource && ` из «${characterSource}»`}, по которому его сыграют в чате.`,
    'Опиши характер, манеру речи, любимые выражения и то, что он знает.',
    notes && `Учти пожелания: ${notes}`,
    'Пиши по-русски, без разметки и вступления, не длиннее 1500 знаков.',
  ];
  // Without notes their entry is an empty string, and the filter keeps it from leaving a blank
  // line.
  return [{ role: 'user', content: lines.filter(Boolean).join('\n') }];
}
