import { randomUUID } from 'node:crypto';
import type { CallReport, CallSignal, VoiceParticipant } from '../../protocol/calls';
import { Allowance } from '../base/allowance';
import type { CallKind, Seat } from '../base/callList';
import type { Server } from '../base/context';
import type { Fields } from '../base/fields';
import { forbidden } from '../base/refusal';
import { memberIds, requireMember } from '../people/members';
import { findUser } from '../people/users';

const MAX_SIGNAL_LENGTH = 256 * 1024;
const MAX_STREAM_ID_LENGTH = 200;
const MAX_DEVICES_PER_PERSON = 10;
/** Each rings everybody in the room, and strangers may call too. A bad line begins the same call again and again. */
const CALLS_PER_SECOND = 0.2;
const CALLS_IN_A_ROW = 30;

const INVENTED = 'invented:';

export const SILENT: CallReport = {
  pressId: '',
  muted: false,
  deafened: false,
  noiseSuppression: false,
  speaking: false,
  video: false,
  screenSharing: false,
  cameraStreamId: '',
  screenStreamId: '',
};

/**
 * The calls of rooms. Sound and pictures pass directly between the devices; the server says who takes part and hands
 * on what they need to find each other.
 */
export function calls(server: Server): void {
  const { database, events, calls } = server;
  const begun = new Allowance(CALLS_PER_SECOND, CALLS_IN_A_ROW);

  events.on('voice:join', (caller, payload, socket) => {
    const callId = payload.id('roomId');
    kindOf(server, callId).requireAccess(callId, caller);
    const report = { ...SILENT, ...readReport(payload), speaking: false };
    report.pressId ||= inventPress(calls.in(callId), caller.id);
    // Each new press of somebody who is alone may ring. A device that comes back repeats its own.
    const isCallingAnew = (seat: Seat) => seat.userId === caller.id && seat.report.pressId !== report.pressId;
    if (calls.in(callId).every(isCallingAnew)) begun.use(caller.id);
    const before = calls.find(socket.id);
    if (before && before.callId !== callId) leaveCall(server, before);

    calls.enter({ callId, userId: caller.id, socket, report });
    // Whoever talks in a room may never open its chat.
    database.run('UPDATE members SET isNew = 0 WHERE roomId = ? AND userId = ? AND isNew', callId, caller.id);
    // The oldest seats go: they may belong to connections that have broken unnoticed.
    const ownSeats = calls.in(callId).filter((seat) => seat.userId === caller.id);
    for (const seat of ownSeats.slice(0, -MAX_DEVICES_PER_PERSON)) leaveCall(server, seat);
    announce(server, callId);
    const others = participantsOf(server, callId).filter(({ socketId }) => socketId !== socket.id);
    events.sendTo([socket], 'voice:existing-peers', { roomId: callId, peers: others });
    return undefined;
  });

  events.on('voice:update-state', (_caller, payload, socket) => {
    const seat = calls.find(socket.id);
    if (!seat || seat.callId !== payload.value('roomId')) return undefined;
    const { muted, deafened, pressId } = seat.report;
    // A new press rings, so only a join may bring one.
    Object.assign(seat.report, readReport(payload), { pressId });
    const haveSeatsChanged = muted !== seat.report.muted || deafened !== seat.report.deafened;
    announce(server, seat.callId, { haveSeatsChanged });
    return undefined;
  });

  events.on('voice:signal', (caller, payload, socket) => {
    const to = calls.find(payload.id('to'));
    // What comes late, for somebody who has gone, is normal.
    if (!to || to.callId !== calls.find(socket.id)?.callId) return undefined;
    const signal = payload.record('signal', MAX_SIGNAL_LENGTH) as unknown as CallSignal;

    const user = signal.type === 'offer' || signal.type === 'answer' ? findUser(server, caller.id) : undefined;
    const fromUser = user && {
      id: user.id,
      username: user.username,
      displayName: user.displayName,
      avatarUrl: user.avatarUrl,
    };
    events.sendTo([to.socket], 'voice:signal', { from: socket.id, signal, ...(fromUser && { fromUser }) });
    return undefined;
  });

  const leave = (socketId: string) => {
    const seat = calls.find(socketId);
    if (seat) leaveCall(server, seat);
  };
  events.on('voice:leave', (caller, payload, socket) => {
    leave(socket.id);
    if (!payload.has('pressId')) return undefined;
    // Whoever hangs up while the line is away says so on the next connection, and the broken one may still count.
    const pressId = payload.id('pressId');
    const isLeft = ({ userId, report }: Seat) => userId === caller.id && report.pressId === pressId;
    for (const seat of calls.in(payload.id('roomId')).filter(isLeft)) leaveCall(server, seat);
    return undefined;
  });
  events.onDisconnect((socket) => leave(socket.id));
}

/** Takes a person's devices out of a room's call, or everybody. */
export function endCall(server: Server, roomId: string, userId?: string): void {
  server.database.afterCommit(() => {
    for (const seat of server.calls.in(roomId)) {
      if (!userId || seat.userId === userId) leaveCall(server, seat);
    }
  });
}

/** Older pages give their presses no id. While one of somebody's seats has none, whoever joins may be that device again. */
function inventPress(seats: Seat[], userId: string): string {
  const earlier = seats.find((seat) => seat.userId === userId && seat.report.pressId.startsWith(INVENTED));
  return earlier?.report.pressId ?? INVENTED + randomUUID();
}

export function participantsOf(server: Server, callId: string): VoiceParticipant[] {
  const people = server.calls.in(callId).flatMap(({ socket, userId, report }) => {
    const user = findUser(server, userId);
    if (!user) return [];
    const { username, displayName, avatarUrl, avatarOriginalUrl, frameId } = user;
    const identity = { socketId: socket.id, userId, username, displayName, avatarUrl, avatarOriginalUrl };
    return [{ ...identity, frameId, ...report, isBot: false, botStatus: '' }];
  });
  const bot = server.calls.bots.get(callId);
  return bot ? [...people, bot] : people;
}

/** Shows the voice bot of a room's call to everybody; null takes it out. */
export function setCallBot(server: Server, roomId: string, bot: VoiceParticipant | null): void {
  if (bot) server.calls.bots.set(roomId, bot);
  else server.calls.bots.delete(roomId);
  announce(server, roomId, { haveSeatsChanged: false });
}

function leaveCall(server: Server, seat: Seat): void {
  server.calls.leave(seat);
  const others = server.calls.in(seat.callId).map(({ socket }) => socket);
  server.events.sendTo(others, 'voice:peer-left', { socketId: seat.socket.id });
  const byDisconnect = !seat.socket.connected;
  announce(server, seat.callId, { isOver: others.length === 0 && !byDisconnect });
  if (others.length === 0) server.hooks.emit('callEmptied', seat.callId, byDisconnect);
}

function announce(server: Server, callId: string, { haveSeatsChanged = true, isOver = false } = {}): void {
  const kind = kindOf(server, callId);
  kind.announce({ roomId: callId, participants: participantsOf(server, callId), ...(isOver && { isOver }) });
  if (haveSeatsChanged) kind.onSeatsChanged?.(callId);
}

function kindOf(server: Server, callId: string): CallKind {
  return server.calls.kindOf(callId) ?? roomCall(server);
}

function roomCall(server: Server): CallKind {
  return {
    requireAccess(roomId, caller) {
      if (requireMember(server, roomId, caller).type === 'saved') throw forbidden('Здесь не с кем говорить');
    },
    // Room lists live on it, so everybody in the room gets it, in the call or not.
    announce: (state) => server.events.send(memberIds(server, state.roomId), 'voice:room-state', state),
  };
}

/** The fields that are there and of the right type. */
function readReport(payload: Fields): Partial<CallReport> {
  const entries = Object.entries(SILENT).flatMap(([name, neutral]) => {
    const value = payload.value(name);
    const isTooLong = typeof value === 'string' && value.length > MAX_STREAM_ID_LENGTH;
    return typeof value === typeof neutral && !isTooLong ? [[name, value]] : [];
  });
  return Object.fromEntries(entries);
}
