/*
 * Keeps requests and friendships as one kind of record, told apart by isAccepted. A request
 * creates the record, an answer accepts or removes it, and both people then get an event without
 * data. The lists are computed anew from the caller's side on each read.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Refusal } from './context';

interface Friendship {
  id: string;
  asking: string;
  asked: string;
  isAccepted: boolean;
}

export function friends(context: Context): void {
  const friendships = new Map<string, Friendship>();

  context.route('GET /api/friends', ({ caller: { id: own } }) => {
    // The caller may stand on either side, so the user described is the other one: if anna asked
    // boris, anna's list shows boris and his shows anna.
    const describe = ({ id, asking, asked, isAccepted }: Friendship) => ({
      friendshipId: id,
      status: isAccepted ? 'accepted' : 'pending',
      user: context.describe(context.account(asking === own ? asked : asking)),
    });
    const select = (isWanted: (one: Friendship) => boolean) => [...friendships.values()].filter(isWanted).map(describe);
    return {
      friends: select(({ asking, asked, isAccepted }) => isAccepted && [asking, asked].includes(own)),
      incomingRequests: select(({ asked, isAccepted }) => !isAccepted && asked === own),
      outgoingRequests: select(({ asking, isAccepted }) => !isAccepted && asking === own),
    };
  });

  context.route<{ targetUsername: string }>('POST /api/friends/request', ({ caller, body }) => {
    const asked = [...context.accounts.values()].find(({ username }) => username === body.targetUsername);
    if (!asked) throw new Refusal(404, 'Пользователь не найден');
    const friendship = { id: randomUUID(), asking: caller.id, asked: asked.id, isAccepted: false };
    friendships.set(friendship.id, friendship);
    context.send([caller.id, asked.id], 'friends:updated');
  });

  context.route<{ friendshipId: string; action: string }>('POST /api/friends/respond', ({ body }) => {
    const friendship = friendships.get(body.friendshipId);
    if (!friendship) throw new Refusal(404, 'Заявка не найдена');
    // Whatever isn't "accept" counts as a refusal and removes the record. The local reference
    // outlives that, so both can still be told.
    friendship.isAccepted = body.action === 'accept';
    if (!friendship.isAccepted) friendships.delete(friendship.id);
    context.send([friendship.asking, friendship.asked], 'friends:updated');
  });
}
