/*
 * Connects the voice bots of rooms to HTTP routes, socket events and call hooks. A request first
 * has its caller checked as a member of the room, then works on the room's bot from a shared map,
 * or on a passing one built from the stored config. Phrases are handed to the bot without waiting
 * for its answer, which reaches clients later as events. The hooks take a bot out of an emptied
 * call and dispose of it when its room is deleted or the server closes.
 */
import type { FastifyRequest } from 'fastify';
import type { Server } from '../../base/context';
import type { ClientSocket } from '../../base/events';
import { Fields } from '../../base/fields';
import { badRequest, clash, forbidden, notFound } from '../../base/refusal';
import { findMembership, requireMember } from '../../people/members';
import { requireUser } from '../../people/users';
import { oneLine } from '../dialogue';
import { ParallelLimit } from '../parallelLimit';
import type { AiProvider } from '../provider/aiProvider';
import { PhraseOrder } from './phraseOrder';
import { MAX_PHRASE_LENGTH, recogniseUtterance } from './utterance';
import { VoiceBot } from './voiceBot';
import { createVoiceConfigTable, readVoiceConfig } from './voiceConfig';

const PATH = '/api/voice-bot/:roomId';
const MAX_PARALLEL_UTTERANCES = 6;

/**
 * Only the speech route has a speechId in its path, so the other handlers must not read it.
 */
type Route = { Params: { roomId: string; speechId: string } };

/** Routes and events of the voice bot, which any member may call into a room's call. */
export function voiceBots(server: Server, ai: AiProvider): { announceAll(): void } {
  const { http, events, calls, hooks } = server;
  // Has to come before the first bot is made, because its constructor reads this table.
  createVoiceConfigTable(server);
  // By room id. A bot that leaves the call stays here with its transcript, so a later join goes on
  // with the same dialogue.
  const bots = new Map<string, VoiceBot>();
  const utterances = new ParallelLimit(MAX_PARALLEL_UTTERANCES);
  const phrases = new PhraseOrder();

  /** A room's bot is kept only once somebody has called it or changed its config. */
  const botOf = (roomId: string) => bots.get(roomId) ?? new VoiceBot(server, ai, roomId);

  function requireBot({ params, caller }: FastifyRequest<Route>): VoiceBot {
    return botOf(requireMember(server, params.roomId, caller).id);
  }

  function requireListeningBot(request: FastifyRequest<Route>): VoiceBot {
    const bot = requireBot(request);
    if (!bot.isActive) throw clash('Бота нет в звонке');
    ai.requireConfigured();
    return bot;
  }

  http.get<Route>(`${PATH}/state`, async (request) => requireBot(request).state());

  http.post<Route>(`${PATH}/join`, async (request) => {
    const room = requireMember(server, request.params.roomId, request.caller);
    if (room.type === 'saved') throw forbidden('В «Избранном» не бывает звонков');
    ai.requireConfigured();
    const bot = botOf(room.id);
    const body = new Fields(request.body);
    bot.join(readVoiceConfig(new Fields(body.value('config')), bot.config), request.caller.id, body.flag('greet'));
    // Comes after the join, so a config that readVoiceConfig refuses leaves no new bot in the map.
    bots.set(room.id, bot);
    return { state: bot.state() };
  });

  http.patch<Route>(`${PATH}/config`, async (request) => {
    const bot = requireBot(request);
    bot.configure(readVoiceConfig(new Fields(request.body), bot.config));
    bots.set(request.params.roomId, bot);
    return { state: bot.state() };
  });

  for (const [path, action] of [
    ['leave', 'leave'],
    ['interrupt', 'interrupt'],
    ['clear-memory', 'clearMemory'],
  ] as const) {
    http.post<Route>(`${PATH}/${path}`, async (request) => {
      const bot = requireBot(request);
      // For a room without a kept bot this acts on a passing one, where leave and interrupt return
      // at once: it is neither active nor in a turn.
      bot[action]();
      return { state: bot.state() };
    });
  }

  http.post<Route>(`${PATH}/prompt`, async (request) => {
    const bot = requireListeningBot(request);
    const text = oneLine(new Fields(request.body).text('text', MAX_PHRASE_LENGTH));
    if (!text) throw badRequest('Напишите, что сказать боту');
    const { id: speakerId, displayName: senderName } = requireUser(server, request.caller.id);
    bot.hear({ speakerId, senderName, text }, 'typed');
    return {};
  });

  http.post<Route>(`${PATH}/utterance`, async (request) => {
    const { caller, params } = request;
    const bot = requireListeningBot(request);
    // A spoken phrase needs a seat in the call, while a typed prompt needs membership alone.
    if (!calls.in(params.roomId).some((seat) => seat.userId === caller.id)) throw forbidden('Вы не в звонке');
    const senderName = requireUser(server, caller.id).displayName;
    // Not awaited here, so phrases.hear gets the utterance before its text is known.
    const recognised = utterances.run(caller.id, () => recogniseUtterance(ai, request));
    await phrases.hear(`${params.roomId} ${caller.id}`, recognised, (text) => {
      // Membership is looked up again because it may have ended during recognition. A bot that has
      // left by then ignores the phrase in hear.
      if (text && findMembership(server, params.roomId, caller.id))
        bot.hear({ speakerId: caller.id, senderName, text }, 'spoken');
    });
    return {};
  });

  http.get<Route>(`${PATH}/speech/:speechId`, async (request, reply) => {
    // A clip is gone five minutes after its speech began, or sooner if newer ones push it out or
    // the memory is cleared.
    const clip = requireBot(request).clip(request.params.speechId);
    if (!clip) throw notFound('Этой реплики бота больше нет');
    // With this policy a browser that opens the clip as a page runs no scripts and loads nothing
    // else from it.
    return reply.type(clip.type).header('content-security-policy', "default-src 'none'; sandbox").send(clip.bytes);
  });

  /** None for a connection that isn't in the call which the event names. */
  function botInCallOf(socket: ClientSocket, payload: Fields): VoiceBot | undefined {
    const roomId = payload.id('roomId');
    return calls.find(socket.id)?.callId === roomId ? bots.get(roomId) : undefined;
  }

  events.on('voice-bot:playback-ended', (_caller, payload, socket) => {
    botInCallOf(socket, payload)?.playbackEnded(payload.id('speechId'), socket.id);
    return undefined;
  });

  events.on('voice-bot:interrupt', (_caller, payload, socket) => {
    botInCallOf(socket, payload)?.interrupt();
    return undefined;
  });

  hooks.on('callEmptied', (callId, byDisconnect) => {
    // A lost connection may come back, so the bot waits and looks at the seats again. Otherwise it
    // leaves at once.
    if (byDisconnect) bots.get(callId)?.leaveIfStillAlone();
    else bots.get(callId)?.leave();
  });

  hooks.on('roomDeleted', (roomId) => {
    bots.get(roomId)?.dispose();
    bots.delete(roomId);
  });

  http.addHook('onClose', async () => {
    for (const bot of bots.values()) bot.dispose();
    bots.clear();
  });

  return {
    /** The state includes what the provider can do, which the clients in calls act on. */
    announceAll() {
      // Goes through botOf and not the map, so that calls whose room has no kept bot are told as
      // well.
      for (const callId of calls.ids()) if (!calls.kindOf(callId)) botOf(callId).announceState();
    },
  };
}
