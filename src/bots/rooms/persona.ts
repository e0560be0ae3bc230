/*
 * Lists the choices for a bot's persona and prepares a draft for sending. The name check trims in
 * the same way as the cleaning, so a name that passes is still long enough when it is sent.
 */
import {
  type Initiative,
  type PersonaMode,
  ROOM_BOT_LIMITS,
  type RoomBotPersona,
} from '../../../protocol/bots/roomBot';

export interface PersonaOption<Value> {
  value: Value;
  label: string;
  hint: string;
}

/**
 * Using satisfies checks the values against PersonaMode and still keeps the array's own, narrower
 * type.
 */
export const PERSONA_MODE_OPTIONS = [
  {
    value: 'companion',
    label: 'Собеседник',
    hint: 'Живой участник чата без ролевого отыгрыша, характер — лишь лёгкий тон общения',
  },
  {
    value: 'character',
    label: 'Персонаж',
    hint: 'Отыгрывает характер и знания героя из игры/фильма, применяя лор только по делу',
  },
] satisfies PersonaOption<PersonaMode>[];

export const INITIATIVE_OPTIONS = [
  { value: 'low', label: 'Спокойный', hint: 'Реже вклинивается сам, отвечает на прямые обращения' },
  { value: 'normal', label: 'Живой', hint: 'Естественно поддерживает беседу и может оживить тихий чат' },
  { value: 'high', label: 'Активный', hint: 'Быстро реагирует на реплики и чаще проявляет инициативу' },
] satisfies PersonaOption<Initiative>[];

/**
 * Spaces around the name don't count: " М " has one character left and is too short.
 */
export function hasValidName({ name }: RoomBotPersona): boolean {
  return name.trim().length >= ROOM_BOT_LIMITS.shortestName;
}

/** What is sent of a form: the character's fields are hidden for a companion, so they don't count. */
export function cleanPersona(draft: RoomBotPersona): RoomBotPersona {
  // The draft may be a whole saved bot, so the result is built field by field: its id and key stay
  // out of the request.
  const isCharacter = draft.personaMode === 'character';
  return {
    name: draft.name.trim(),
    traits: draft.traits.trim(),
    initiative: draft.initiative,
    personaMode: draft.personaMode,
    characterSource: isCharacter ? draft.characterSource.trim() : '',
    characterCard: isCharacter ? draft.characterCard.trim() : '',
  };
}
