import type { Account, House, OtherRoom } from './house';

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

const hasKey = ({ members }: OtherRoom, memberId: string) => {
  const { encryptedCode, invitedEncryptedCode } = members.get(memberId) ?? {};
  return Boolean(encryptedCode || invitedEncryptedCode);
};

/** Members of groups who need a code from somebody else. */
function findRequests(house: House) {
  return [...house.rooms.values()]
    .filter(({ type }) => type !== 'dm')
    .flatMap((room) => [...room.members.keys()].map((userId) => ({ room, userId })))
    .filter(({ room, userId }) => house.account(userId).publicKeyJwk && !hasKey(room, userId));
}

export function askForKeys(house: House): void {
  for (const { room } of findRequests(house)) {
    const helpers = [...room.members.keys()].filter((memberId) => hasKey(room, memberId));
    house.send(helpers, 'room:key-request');
  }
}

/** It trusts its clients with the epochs: a late code replaces a newer one. */
export function keys(house: House): void {
  const wrap = (sender: Account, encryptedCodeForTarget?: string) => ({
    encryptedCode: undefined,
    invitedEncryptedCode: encryptedCodeForTarget || undefined,
    inviterPublicKeyJwk: sender.publicKeyJwk,
  });

  house.answer('GET /api/rooms/key-requests', ({ caller }) => ({
    requests: findRequests(house)
      .filter(({ room }) => hasKey(room, caller.id))
      .map(({ room, userId }) => ({ roomId: room.id, userId, publicKeyJwk: house.account(userId).publicKeyJwk })),
  }));

  house.answer<Wrap>('POST /api/rooms/:id/rekey', ({ caller, params, body }) => {
    const room = house.room(params.id, caller);
    const target = house.account(body.targetUserId);
    Object.assign(room.members.get(target.id) ?? {}, wrap(caller, body.encryptedCodeForTarget));
    house.send([target.id], 'room:added', house.describeRoom(room, target));
  });

  house.answer<{ encryptedCode: string }>('POST /api/rooms/:id/save-encrypted-code', ({ caller, params, body }) => {
    const { encryptedCode } = body;
    const membership = house.room(params.id, caller).members.get(caller.id);
    Object.assign(membership ?? {}, { encryptedCode, invitedEncryptedCode: undefined });
  });

  house.answer<Rotation>('POST /api/rooms/:id/rotate-key', ({ caller, params, body }) => {
    const room = house.room(params.id, caller);
    room.keyEpoch = body.newKeyEpoch;
    for (const [id, membership] of room.members) {
      const code = body.memberInvites.find(({ targetUserId }) => targetUserId === id)?.encryptedCodeForTarget;
      Object.assign(membership, wrap(caller, code));
    }
    const { callerEncryptedCode: encryptedCode, callerKeyHistory: encryptedKeyHistory } = body;
    Object.assign(room.members.get(caller.id) ?? {}, { encryptedCode, encryptedKeyHistory });
    house.send(room.members.keys(), 'room:key-rotated', { roomId: room.id });
    askForKeys(house);
  });
}
