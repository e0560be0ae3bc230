/*
 * Makes the requests for one room's bots and passes on a bot only after it has been normalized.
 * Adding one is a chain: check the name and the room key, create the bot, let the session hand the
 * key over, and take the bot away again if that fails. Failures are thrown with a text to show,
 * and the caller reports them.
 */
import {
  normalizeRoomBot,
  normalizeRoomBotList,
  ROOM_BOT_LIMITS,
  type RoomBot,
  type RoomBotList,
  type RoomBotPersona,
} from '../../../protocol/bots/roomBot';
import { readRecord, readText, type UntrustedRecord } from '../../../protocol/untrusted';
import { Failure, isDefiniteRefusal, MissingKey, ServerRefusal } from '../../core/failure';
import type { Session } from '../../core/session/session';
import { createIdempotent } from '../../core/tools/idempotent';
import { type BotRequest, requestBot } from '../botRequests';
import { cleanPersona, hasValidName } from './persona';

const CREATE_FAILED = 'Не удалось создать AI-бота';
const HAND_OVER_FAILED = 'Не удалось передать ключ E2EE боту';

interface ProfileRequest {
  name: string;
  characterSource: string;
  notes: string;
}

/** The requests for the bots of one room. It never sees the room's secret. */
export function createRoomBotClient(session: Session, roomId: string) {
  // Ids are encoded, so one with a slash in it still fills a single part of the path.
  const request = (path: string, options: BotRequest) =>
    requestBot(session.environment.server, `/api/rooms/${encodeURIComponent(roomId)}/bots${path}`, options);
  const pathOf = (botId: string) => `/${encodeURIComponent(botId)}`;
  // An answer without a usable bot counts as a failure, with the same text as a request that
  // failed.
  const changeBot = async (path: string, options: BotRequest) =>
    requireBot((await request(path, options)).bot, options.fallback);

  // Belongs to the client and not to a single call, so a repeated createBot meets the same
  // instance.
  const onlyOnce = createIdempotent<null>();

  async function fetchRoomBots(): Promise<RoomBotList> {
    return normalizeRoomBotList(await request('', { fallback: 'Не удалось загрузить список AI-ботов' }));
  }

  /** A bot whose creation got no answer has no key yet. */
  function createBot(persona: RoomBotPersona) {
    // Comparing texts works because both sides come from cleanPersona, which writes the fields in
    // a fixed order.
    const wanted = JSON.stringify(persona);
    return onlyOnce<UntrustedRecord>({
      wanted,
      trace: null,
      make: () => request('', { body: persona, fallback: CREATE_FAILED }),
      find: async () => {
        const { bots } = await fetchRoomBots();
        // Bots that have a key are passed over: an older bot with the same persona that is already
        // in use must not be taken for the new one.
        const bot = bots.find((listed) => !listed.hasRoomKey && JSON.stringify(cleanPersona(listed)) === wanted);
        return bot && { bot };
      },
    });
  }

  async function deleteRoomBot(botId: string): Promise<void> {
    await request(pathOf(botId), { method: 'DELETE', fallback: 'Не удалось удалить бота' });
  }

  async function bindExistingRoomBotKey(bot: Pick<RoomBot, 'id' | 'publicKeyJwk'>): Promise<RoomBot> {
    try {
      return requireBot(await session.shareKeyWithBot(roomId, bot), HAND_OVER_FAILED);
    } catch (error) {
      // The replacement keeps the status, because createAndBindRoomBot decides by the error
      // whether the key may have arrived: a 504 must stay distinguishable from a 400.
      const lacksReason = error instanceof ServerRefusal && !error.hasReason;
      throw lacksReason ? new ServerRefusal(HAND_OVER_FAILED, error.status) : error;
    }
  }

  /** A bot whose hand-over fails is deleted again. */
  async function createAndBindRoomBot(persona: RoomBotPersona): Promise<RoomBot> {
    // Both checks come before the creation, so a failure here leaves nothing on the server to
    // remove.
    if (!hasValidName(persona)) throw new Failure('Имя бота должно быть от 2 символов');
    if (!(await session.canShareRoomKey(roomId))) {
      throw new MissingKey('E2EE-ключ этой группы ещё не загружен. Обновите чат и попробуйте снова.');
    }
    const reply = await createBot(cleanPersona(persona));
    const { id, publicKeyJwk } = requireBot(reply.bot, CREATE_FAILED);
    // The key in the bot's user record goes first; if it is absent or empty, the one in the bot's
    // own record is used.
    const accountKey = readText(readRecord(reply.botUser)?.publicKeyJwk);
    try {
      return await bindExistingRoomBotKey({ id, publicKeyJwk: accountKey || publicKeyJwk });
    } catch (error) {
      const remove = () => deleteRoomBot(id);
      // Perhaps only the answer was lost: then the server has the secret, which must not stay the room's.
      const removal = isDefiniteRefusal(error) ? remove() : session.rotateAfterRemoval(roomId, remove);
      // A failed removal is swallowed so that the person reads why the hand-over failed. It is
      // awaited, so the bot stays marked as busy until the clean-up has ended.
      await removal.catch(() => undefined);
      throw error;
    }
  }

  async function generateRoomBotCharacterProfile({ name, characterSource, notes }: ProfileRequest): Promise<string> {
    const body = { name: name.trim(), characterSource: characterSource.trim(), notes: notes.trim() };
    const reply = await request('/generate-character', {
      body,
      fallback: 'Не удалось сгенерировать профиль персонажа',
    });
    // Cuts an overlong card to the limit. A blank one is returned as it is, and the store treats
    // it as a failure.
    return readText(reply.characterCard).slice(0, ROOM_BOT_LIMITS.characterCard);
  }

  return {
    fetchRoomBots,
    createAndBindRoomBot,
    bindExistingRoomBotKey,
    generateRoomBotCharacterProfile,
    updateRoomBot: (botId: string, patch: RoomBotPersona | Pick<RoomBot, 'enabled'>) =>
      changeBot(pathOf(botId), { method: 'PATCH', body: patch, fallback: 'Не удалось обновить настройки бота' }),
    clearRoomBotMemory: (botId: string) =>
      changeBot(`${pathOf(botId)}/clear-memory`, { body: {}, fallback: 'Не удалось сбросить память бота' }),
    deleteRoomBot,
  };
}

function requireBot(input: unknown, failure: string): RoomBot {
  const bot = normalizeRoomBot(input);
  if (!bot) throw new Failure(failure);
  return bot;
}
