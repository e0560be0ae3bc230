/*
 * Builds the acts that join people into friendships, chats and groups, and part them again. Each
 * entry first judges the step by the page and the town as they stand, giving null when it makes no
 * sense, and otherwise returns a function that runs later, perhaps beside other acts of the same
 * moment. The wrappers supply a signed-in seat and, where needed, a room listed there. Removals
 * are also noted on the seat, where the later look at its rooms finds them.
 */
import type { User } from '../../protocol/records';
import { ServerRefusal } from '../../src/core/failure';
import { atPage, citizenOf, type Deeds, inRoom } from './deed';
import { findPlace, isMember } from './town';

/** How people come together. */
export const gathering = {
  befriend: atPage(({ town, step }, seat) => {
    // The other person must be present too, because the act may have to answer from their page.
    const friend = town.seats.find(({ name, isOpen, isOffline }) => name === step.whom && isOpen && !isOffline);
    const isFriend = seat.session.store.getState().friends.some(({ user }) => user.username === step.whom);
    if (!friend || isFriend) return null;
    return async () => {
      const answer = await seat.session.friendRequest({ targetUsername: step.whom });
      // Asking back accepts.
      if (answer === 'Запрос отправлен') await friend.session.friendRequest({ targetUsername: step.who });
    };
  }),

  openChat: atPage(({ town, step }, seat) => {
    const other = town.citizens.get(step.whom);
    return other ? () => seat.session.openDM(other.id) : null;
  }),

  openSaved: atPage((_, seat) => () => seat.session.openSavedMessages()),

  createGroup: atPage(({ town, step, isQuiet }, seat) => {
    // Only two of the four places are groups; the notes or the chat of two give null here.
    const isGroup = step.place === 'Поход' || step.place === 'Дача';
    if (!isGroup || findPlace(town, step.place, step.who, step.whom)) return null;
    return async () => {
      const friendIds = seat.session.store.getState().friends.map(({ user }) => user.id);
      const { notInvited } = await seat.session.createRoom(step.place, 'text', friendIds);
      if (isQuiet && notInvited.length > 0) throw new Error('Somebody was not invited');
    };
  }),

  invite: inRoom(({ town, step }, seat, room) => {
    const guest = town.citizens.get(step.whom);
    if (!guest || room.type !== 'text' || isMember(town, room.id, guest.id)) return null;
    return async () => {
      const { friends } = seat.session.store.getState();
      const friend = friends.find(({ user }) => user.id === guest.id)?.user;
      const user = friend ?? (await seat.session.fetchUser(guest.id));
      // A stranger who can't be fetched is still invited, by id alone.
      await seat.session.inviteToRoom(room.id, user ?? ({ id: guest.id } as User));
    };
  }),

  kick: inRoom(({ town, step, isQuiet }, seat, room) => {
    const { id } = citizenOf(town, step.who);
    const guest = town.citizens.get(step.whom);
    if (!guest || room.type !== 'text' || room.createdBy !== id || !isMember(town, room.id, guest.id)) return null;
    return async () => {
      const removal = { roomId: room.id, userId: guest.id, keyEpoch: room.keyEpoch };
      // Noted before the request, so that a lost answer leaves the note in place. With epoch 3
      // noted, the creator's page owes a new key until the room shows epoch 4.
      seat.removals.push(removal);
      try {
        const { keyRotated } = await seat.session.kickMember(room.id, guest.id);
        if (isQuiet && !keyRotated) throw new Error('The key was not changed');
      } catch (error) {
        // Without an answer it may have happened all the same.
        if (error instanceof ServerRefusal) seat.removals.splice(seat.removals.indexOf(removal), 1);
        throw error;
      }
    };
  }),

  leave: inRoom((_, seat, room) => (room.type === 'text' ? () => seat.session.leaveRoom(room.id) : null)),

  deleteRoom: inRoom(({ town, step }, seat, room) => {
    const mayDelete = room.type === 'dm' || room.createdBy === citizenOf(town, step.who).id;
    return mayDelete ? () => seat.session.deleteRoom(room.id) : null;
  }),
} satisfies Deeds;
