/*
 * Holds the labels and placeholders of the persona fields in two sets of one shape: one for adding
 * a bot, with examples, and one for editing it. A form can switch sets without other changes.
 */
import type { PersonaMode } from '../../../protocol/bots/roomBot';

export interface FieldTexts {
  label: string;
  placeholder: string;
}

/**
 * Name and traits are looked up through the persona mode, as in ADD_TEXTS.name.character.label;
 * source and card have one entry, as in ADD_TEXTS.source.label. A new persona mode won't compile
 * until both sets have its texts.
 */
type FormTexts = Record<'name' | 'traits', Record<PersonaMode, FieldTexts>> & Record<'source' | 'card', FieldTexts>;

/**
 * These three labels are shared by both sets, so a change here shows in adding and editing alike.
 */
const CARD = 'Профиль персонажа (характер, манера и знания)';
const TRAITS = 'Черты характера (необязательно)';
const ROLE_NOTES = 'Дополнительные пожелания к образу (необязательно)';

export const ADD_TEXTS: FormTexts = {
  name: {
    companion: { label: 'Имя бота (он будет откликаться на него в чате)', placeholder: 'Например: Макс, Соня, Артём' },
    character: { label: 'Имя персонажа (будет откликаться в чате)', placeholder: 'Например: Геральт, Йода, Шерлок' },
  },
  source: {
    label: 'Откуда персонаж (игра, фильм, сериал, аниме)',
    placeholder: 'Например: Ведьмак 3, Portal, Шерлок',
  },
  card: {
    label: CARD,
    placeholder: 'Нажмите «Собрать через ИИ» или опишите вручную характер, манеру речи и ключевые знания вселенной...',
  },
  traits: {
    companion: {
      label: TRAITS,
      placeholder: 'Например: свой парень, любит мемы и игры, иногда подкалывает, без духоты...',
    },
    character: {
      label: ROLE_NOTES,
      placeholder: 'Например: без мрачняка, общается с нами как со старыми знакомыми...',
    },
  },
};

/** The editor needs no examples. Its fields are filled, so their placeholders also stand above them. */
const plain = (text: string): FieldTexts => ({ label: text, placeholder: text });

export const EDIT_TEXTS: FormTexts = {
  name: { companion: plain('Имя бота'), character: plain('Имя персонажа') },
  source: plain('Откуда персонаж (игра, фильм, сериал...)'),
  card: plain(CARD),
  traits: { companion: plain(TRAITS), character: plain(ROLE_NOTES) },
};
