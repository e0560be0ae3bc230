/*
 * Registers the HTTP routes that list, create, change, clear and delete the bots of a room, and
 * passes room events on to their conversation. Routes for an existing bot go through requireBot,
 * which checks the caller's rights and the bot's room together. A bot is created with a key pair
 * of its own but without the room's secret. A manager then posts a wrapped secret to the key
 * route, which opens it with the bot's private key and stores it sealed, next to the epoch it
 * belongs to. A key rotation empties it again, until the key route is called anew.
 */
import type { FastifyRequest } from 'fastify';
import { ROOM_BOT_LIMITS, type RoomBot, type RoomBotList } from '../../../protocol/bots/roomBot';
import { deriveSharedKey, generateEcdhKeyPair, inviteContext } from '../../../protocol/crypto/keyPair';
import { isUsableSecret } from '../../../protocol/crypto/secrets';
import { openSealed } from '../../../protocol/crypto/texts';
import type { Server } from '../../base/context';
import { Fields } from '../../base/fields';
import { badRequest, forbidden, notFound } from '../../base/refusal';
import { announceMembers, requireManager, requireMember } from '../../people/members';
import { announceProfile, isDeveloper, publicUser, renameUser, requireUser } from '../../people/users';
import { deleteBotAccount } from '../../rooms/joiningAndLeaving';
import { requireCurrentEpoch, staleKey } from '../../rooms/secrets';
import { shorten } from '../dialogue';
import { type AiProvider, logUnexpected } from '../provider/aiProvider';
import { BotConversation } from './botConversation';
import { type BotRow, botRecord, botsOfRoom, createBot, createBotTables, findBot, storePersona } from './botRecords';
import { clearMemory, forgetEarlierKeys } from './memory';
import { characterPrompt, readPersona } from './persona';

const PATH = '/api/rooms/:id/bots';
const MAX_BOTS_FOR_USER = 1;
const MAX_BOTS_FOR_DEVELOPER = 20;

/**
 * Routes without ":botId" in their path share this type, but have no such parameter at run time.
 * The creating route therefore passes the new id to answerWithBot itself.
 */
type Route = { Params: { id: string; botId: string } };

/** The AI members of groups. A bot reads its room once a manager has handed it the room's secret. */
export function roomBots(server: Server, ai: AiProvider): void {
  const { database, http, hooks, vault } = server;
  createBotTables(server);
  const conversation = new BotConversation(server, ai);

  // The hook doesn't wait for the bots. The catch is needed because a rejection of this detached
  // promise would otherwise be unhandled, which ends a Node process by default.
  hooks.on('messageSent', (message) => void conversation.receive(message).catch(logUnexpected));
  hooks.on('messageEdited', (message) => void conversation.receiveEdit(message).catch(logUnexpected));
  hooks.on('keyRotated', (roomId) => database.run(`UPDATE roomBots SET sealedSecret = '' WHERE roomId = ?`, roomId));
  hooks.on('memberInvited', (roomId) => {
    for (const { id, keyEpoch } of botsOfRoom(server, roomId)) forgetEarlierKeys(server, id, keyEpoch);
  });

  // Rights are checked before the lookup, so somebody who is no manager can't find out which bots
  // exist. An unknown id and a bot of another room get the same answer, since `undefined` differs
  // from the room's id as well.
  function requireBot({ params, caller }: FastifyRequest<Route>, botId = params.botId): BotRow {
    const room = requireManager(server, params.id, caller);
    const bot = findBot(server, botId);
    if (bot?.roomId !== room.id) throw notFound('Бот не найден');
    return bot;
  }

  // Reads the row again, so that the answer shows what the route has just written.
  function answerWithBot(request: FastifyRequest<Route>, botId?: string): { bot: RoomBot } {
    return { bot: botRecord(server, requireBot(request, botId)) };
  }

  http.get<Route>(PATH, async ({ caller, params }): Promise<RoomBotList> => {
    const room = requireMember(server, params.id, caller);
    const bots = botsOfRoom(server, room.id).map((bot) => botRecord(server, bot));
    return { bots, serviceConfigured: ai.settings().isConfigured, maxBotsForUser: MAX_BOTS_FOR_USER };
  });

  http.post<Route>(PATH, async (request) => {
    const { caller, params, body } = request;
    // First, so that nothing can change between the checks and the creation.
    const keys = await generateEcdhKeyPair();
    // The callback has no await, so two requests can't both count the bots before either has added
    // one.
    const id = database.transaction(() => {
      const room = requireManager(server, params.id, caller);
      if (room.type === 'saved') throw forbidden('AI-бота можно добавить только в беседу');
      const most = isDeveloper(server, caller) ? MAX_BOTS_FOR_DEVELOPER : MAX_BOTS_FOR_USER;
      // The limit depends on the caller, but the count covers the whole room, whoever added the
      // bots. It is taken before the creation, hence `>=`: with a limit of 1, one existing bot is
      // enough for a refusal.
      if (botsOfRoom(server, room.id).length >= most) throw forbidden(`AI-ботов в беседе может быть не больше ${most}`);
      const created = createBot(server, room.id, readPersona(new Fields(body)), keys);
      announceMembers(server, room.id);
      return created;
    });
    return { ...answerWithBot(request, id), botUser: publicUser(server, requireUser(server, id)) };
  });

  http.post<Route>(`${PATH}/:botId/key`, async (request) => {
    const bot = requireBot(request);
    const body = new Fields(request.body);
    requireCurrentEpoch(bot, body);
    // The sender's public key comes from the caller's account and not from the body, so the wrap
    // must have been made with the key pair of that account.
    const { publicKeyJwk } = requireUser(server, request.caller.id);
    const secret = await unwrapSecret(server, bot, publicKeyJwk, body.neededSealed('encryptedCodeForTarget'));
    // During the unwrapping the key may have rotated, the bot may be gone or the caller may have
    // lost their rights, so all of it is checked again. If the bot was read at epoch 4 and is now
    // at 5, the secret is refused instead of being stored for the wrong epoch.
    if (requireBot(request).keyEpoch !== bot.keyEpoch) throw staleKey();
    database.run(
      'UPDATE roomBots SET sealedSecret = ?, secretEpoch = ? WHERE id = ?',
      vault.seal(secret),
      bot.keyEpoch,
      bot.id,
    );
    announceMembers(server, bot.roomId);
    return answerWithBot(request);
  });

  http.post<Route>(`${PATH}/generate-character`, async ({ caller, params, body }) => {
    requireManager(server, params.id, caller);
    const fields = new Fields(body);
    const { name, characterSource } = readPersona(fields);
    const prompt = characterPrompt(name, characterSource, fields.text('notes', ROOM_BOT_LIMITS.traits).trim());
    const card = await ai.chat([caller.id], prompt);
    // The model may write more than a character card can hold. Nothing is stored here: the card
    // only goes back to the caller.
    return { characterCard: shorten(card, ROOM_BOT_LIMITS.characterCard) };
  });

  http.patch<Route>(`${PATH}/:botId`, async (request) => {
    const bot = requireBot(request);
    const body = new Fields(request.body);
    const persona = readPersona(body, bot);
    database.transaction(() => {
      storePersona(server, bot.id, persona);
      // The name is kept with the bot's user account too, so both have to change together.
      if (persona.name !== bot.name) {
        renameUser(server, bot.id, bot.username, persona.name);
        announceProfile(server, bot.id);
      }
      // A request that repeats the present state must not raise the generation. With `enabled` at
      // 1, `true` changes nothing, while `false` makes it 0. The toggle in the statement is right
      // only because this condition has found a difference.
      if (body.has('enabled') && body.flag('enabled') !== (bot.enabled === 1)) {
        database.run('UPDATE roomBots SET enabled = NOT enabled, generation = generation + 1 WHERE id = ?', bot.id);
        // Members have to learn that the server reads their room again.
        announceMembers(server, bot.roomId);
      }
    });
    return answerWithBot(request);
  });

  http.post<Route>(`${PATH}/:botId/clear-memory`, async (request) => {
    clearMemory(server, requireBot(request).id);
    return answerWithBot(request);
  });

  http.delete<Route>(`${PATH}/:botId`, async (request) => {
    const bot = requireBot(request);
    deleteBotAccount(server, bot.roomId, bot.id);
    return {};
  });
}

/** Opens the wrap as an invited member would. */
async function unwrapSecret({ vault }: Server, bot: BotRow, senderPublicKeyJwk: string, wrap: string): Promise<string> {
  const privateKeyJwk = vault.open(bot.sealedPrivateKey) ?? '';
  // The room's id goes into the derivation. A failure becomes null, which skips the opening and
  // ends in the same refusal as a wrap without a usable secret.
  const key = await deriveSharedKey(privateKeyJwk, senderPublicKeyJwk, inviteContext(bot.roomId)).catch(() => null);
  const secret = key && (await openSealed(key, wrap));
  if (!isUsableSecret(secret)) throw badRequest('Бот не смог расшифровать ключ беседы');
  return secret;
}
