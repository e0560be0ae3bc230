/*
 * Passes wrapped room codes between members and finds out who lacks one. Members who hold a code
 * are told that somebody needs it, look up the requests and answer with a rekey; the receiver can
 * then save a code of their own in place of the invited one. A rotation replaces the codes of a
 * whole room and ends in the same search for whoever was left out.
 */
import type { Account, Context, OtherRoom } from './context';

interface Wrap {
  targetUserId: string;
  encryptedCodeForTarget: string;
}

interface Rotation {
  newKeyEpoch: number;
  callerEncryptedCode: string;
  callerKeyHistory?: string;
  memberInvites: Wrap[];
}

/**
 * A code counts whether it is the member's own or came with an invitation. Somebody who isn't a
 * member has neither.
 */
const hasKey = ({ members }: OtherRoom, memberId: string) => {
  const { encryptedCode, invitedEncryptedCode } = members.get(memberId) ?? {};
  return Boolean(encryptedCode || invitedEncryptedCode);
};

/** Members of groups who need a code from somebody else. */
function findRequests(context: Context) {
  return [...context.rooms.values()]
    .filter(({ type }) => type !== 'dm')
    .flatMap((room) => [...room.members.keys()].map((userId) => ({ room, userId })))
    .filter(({ room, userId }) => context.account(userId).publicKeyJwk && !hasKey(room, userId));
}

/**
 * Goes through people, not rooms: if two members of a room lack a code, each helper there gets two
 * events.
 */
export function askForKeys(context: Context): void {
  for (const { room } of findRequests(context)) {
    const helpers = [...room.members.keys()].filter((memberId) => hasKey(room, memberId));
    context.send(helpers, 'room:key-request');
  }
}

/** It trusts its clients with the epochs: a late code replaces a newer one. */
export function keys(context: Context): void {
  // Turns a membership back into an invitation: the member's own code goes, and the sender's
  // public key comes with the wrapped one. Without a code both fields end up undefined, and hasKey
  // says no.
  const wrap = (sender: Account, encryptedCodeForTarget?: string) => ({
    encryptedCode: undefined,
    invitedEncryptedCode: encryptedCodeForTarget || undefined,
    inviterPublicKeyJwk: sender.publicKeyJwk,
  });

  context.route('GET /api/rooms/key-requests', ({ caller }) => ({
    requests: findRequests(context)
      .filter(({ room }) => hasKey(room, caller.id))
      .map(({ room, userId }) => ({ roomId: room.id, userId, publicKeyJwk: context.account(userId).publicKeyJwk })),
  }));

  context.route<Wrap>('POST /api/rooms/:id/rekey', ({ caller, params, body }) => {
    const room = context.room(params.id, caller);
    const target = context.account(body.targetUserId);
    Object.assign(room.members.get(target.id) ?? {}, wrap(caller, body.encryptedCodeForTarget));
    context.send([target.id], 'room:added', context.describeRoom(room, target));
  });

  context.route<{ encryptedCode: string }>('POST /api/rooms/:id/save-encrypted-code', ({ caller, params, body }) => {
    const { encryptedCode } = body;
    const membership = context.room(params.id, caller).members.get(caller.id);
    // Object.assign copies undefined too, and that is what clears the invited code.
    Object.assign(membership ?? {}, { encryptedCode, invitedEncryptedCode: undefined });
  });

  context.route<Rotation>('POST /api/rooms/:id/rotate-key', ({ caller, params, body }) => {
    const room = context.room(params.id, caller);
    room.keyEpoch = body.newKeyEpoch;
    // Whoever has no entry in memberInvites loses the old code here and gets none.
    for (const [id, membership] of room.members) {
      const code = body.memberInvites.find(({ targetUserId }) => targetUserId === id)?.encryptedCodeForTarget;
      Object.assign(membership, wrap(caller, code));
    }
    const { callerEncryptedCode: encryptedCode, callerKeyHistory: encryptedKeyHistory } = body;
    // Has to follow the loop, which has just cleared the caller's own code along with the others.
    Object.assign(room.members.get(caller.id) ?? {}, { encryptedCode, encryptedKeyHistory });
    context.send(room.members.keys(), 'room:key-rotated', { roomId: room.id });
    askForKeys(context);
  });
}
