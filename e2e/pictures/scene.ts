/*
 * Registers four friends and lets them befriend, create rooms and write to each other through
 * their sessions, without a browser. Time is state shared by the module: `moveTo` sets an offset
 * to the real clock, and `now` gives the shifted time to its callers. The steps of the scene are
 * awaited one by one, because their order decides who has read what and which message comes first
 * in a room.
 */
import { ownProfileOf } from '../../src/profile/ownProfile';
import { sampleVoice } from '../../src/widgets/testing/sampleVoice';
import { INSTANT } from '../testing/line/line';
import { PASSWORD } from '../testing/people';
import { befriend, type Person, register } from '../testing/session/person';
import { LANDSCAPE_NAMES, type Painter } from './painter';

export const CAPTION = 'Нашёл место для стоянки';
export const STATUS = 'Собираю рюкзак на Ладогу';

/**
 * An offset and not a fixed time, so the clock goes on running between two moves.
 */
let aheadMs = 0;
/** The time of the scene. */
export const now = () => Date.now() + aheadMs;
/**
 * A time without a zone is read as local time, so the hours are the same wherever this runs.
 */
const moveTo = (time: string) => {
  aheadMs = Date.parse(time) - Date.now();
};

/** Opens a chat by the name that this person sees, and so reads it. */
async function open(person: Person, chat: string): Promise<string> {
  // A direct chat bears the name of the other one: Gleb finds 'Анна' where Anna finds 'Глеб'.
  const { id } = await person.findsRoom(chat);
  await person.opens(id);
  return id;
}

/**
 * The chat stays open after the text is sent.
 */
const say = async (person: Person, chat: string, text: string) =>
  person.session.sendText(await open(person, chat), text);

/** Two days among four friends. They stay online. */
export async function playScene(server: { url: string }, { badge, landscape }: Painter) {
  async function arrive(username: string, displayName: string, picture: Blob): Promise<Person> {
    const person = await register(server, username, { displayName, password: PASSWORD, line: INSTANT });
    await ownProfileOf(person.session).uploadAvatar(picture);
    return person;
  }

  moveTo('2026-06-16T20:10');
  const anna = await arrive('anna', 'Анна', await badge('🦊', '#ffd9a8', '#ff9d8a'));
  const boris = await arrive('boris', 'Борис', await badge('🐻', '#b5e3c4', '#4fa98f'));
  const vera = await arrive('vera', 'Вера', await badge('🦉', '#dccbff', '#9a84dc'));
  const gleb = await arrive('gleb', 'Глеб', await badge('🐧', '#c9e8ff', '#6aaee8'));
  const friends = [boris, vera, gleb];
  for (const friend of friends) {
    await befriend(anna, friend);
    // Both ends open the direct chat, for it is later looked up by name from either side.
    await anna.session.openDM(friend.id);
    await friend.session.openDM(anna.id);
  }
  await dressUp(anna, landscape);

  async function createRoom(name: string, picture: Blob, type: 'text' | 'voice' = 'text'): Promise<void> {
    const friendIds = friends.map(({ id }) => id);
    const { room } = await anna.session.createRoom(name, type, friendIds);
    await anna.session.uploadRoomAvatar(room.id, picture);
  }
  await createRoom('Кухня', await badge('☕️', '#f5dcb8', '#c49a6c'), 'voice');
  await createRoom('Дача', await badge('🍎', '#e0f3b0', '#7cbf6b'));
  await createRoom('Книжный клуб', await badge('📚', '#ffd0dc', '#e0789a'));
  await createRoom('Поход', await landscape('day', { width: 256, height: 256 }));
  await anna.session.openSavedMessages();
  await say(anna, 'Избранное', 'Спальник, горелка, термос, котелок, спички');
  await say(anna, 'Книжный клуб', 'Дочитала! Обсудим в четверг?');

  moveTo('2026-06-17T11:19');
  await say(gleb, 'Анна', 'Фонарь починил, можно забирать');
  await say(anna, 'Глеб', 'Спасибо! Заберу вечером');
  // Anna's answer came after Gleb last looked, so he opens the chat once more to have read it.
  await open(gleb, 'Анна');
  moveTo('2026-06-17T14:09');
  await say(boris, 'Дача', 'Беру мангал');
  await say(vera, 'Дача', 'С меня салат');
  await say(gleb, 'Дача', 'А я пирог с яблоками');
  moveTo('2026-06-17T18:59');
  await say(anna, 'Борис', 'Палатка у тебя?');
  await say(boris, 'Анна', 'Да, уже в багажнике');
  moveTo('2026-06-17T19:29');
  // From here on Anna opens no chat but 'Поход', so this question stays unread for her.
  await say(vera, 'Анна', 'Посмотрим вечером кино? 🍿');

  moveTo('2026-06-17T19:39');
  const photo = await landscape('sunset', { width: 1680, height: 800 });
  await boris.session.sendMedia(await open(boris, 'Поход'), {
    type: 'file',
    file: photo,
    fileName: 'Ладога.webp',
    caption: CAPTION,
  });
  moveTo('2026-06-17T19:42');
  await say(anna, 'Поход', 'Какая красота! Едем в субботу?');
  moveTo('2026-06-17T19:47');
  const voice = { type: 'voice', file: sampleVoice(7), fileName: 'voice.wav', duration: 7 } as const;
  await vera.session.sendMedia(await open(vera, 'Поход'), voice);
  moveTo('2026-06-17T19:54');
  await say(gleb, 'Поход', 'Я за рулём, выезжаем в девять');
  // Anna has had 'Поход' open since her answer, and Boris's photo is the first message there. A
  // message sent to that room before it would move the reactions.
  const photoId = anna.state.open?.messages[0]?.id ?? '';
  await vera.session.toggleReaction(photoId, '🔥');
  await anna.session.toggleReaction(photoId, '🔥');
  await gleb.session.toggleReaction(photoId, '❤️');
  moveTo('2026-06-17T19:57');
  await say(anna, 'Поход', 'Отлично, с меня чай и карта 🏕️');
  return { anna, boris, vera, gleb };
}

async function dressUp({ session }: Person, landscape: Painter['landscape']): Promise<void> {
  const profile = ownProfileOf(session);
  await profile.uploadBanner(await landscape('sunset', { width: 1200, height: 675 }));
  // One after the other, so the gallery keeps the order of LANDSCAPES.
  for (const name of LANDSCAPE_NAMES) {
    await profile.uploadGalleryMedia(await landscape(name, { width: 480, height: 600 }));
  }
  await profile.updateProfileStyle({
    statusText: STATUS,
    profileStyle: { frameId: 'soft-pink', bgId: 'grad-cosmic', statusColorId: 'grad-sunset' },
  });
}
