import { randomUUID } from 'node:crypto';
import { type House, Refusal } from './house';

interface Friendship {
  id: string;
  asking: string;
  asked: string;
  isAccepted: boolean;
}

export function friends(house: House): void {
  const friendships = new Map<string, Friendship>();

  house.answer('GET /api/friends', ({ caller: { id: own } }) => {
    const describe = ({ id, asking, asked, isAccepted }: Friendship) => ({
      friendshipId: id,
      status: isAccepted ? 'accepted' : 'pending',
      user: house.describe(house.account(asking === own ? asked : asking)),
    });
    const select = (isWanted: (one: Friendship) => boolean) => [...friendships.values()].filter(isWanted).map(describe);
    return {
      friends: select(({ asking, asked, isAccepted }) => isAccepted && [asking, asked].includes(own)),
      incomingRequests: select(({ asked, isAccepted }) => !isAccepted && asked === own),
      outgoingRequests: select(({ asking, isAccepted }) => !isAccepted && asking === own),
    };
  });

  house.answer<{ targetUsername: string }>('POST /api/friends/request', ({ caller, body }) => {
    const asked = [...house.accounts.values()].find(({ username }) => username === body.targetUsername);
    if (!asked) throw new Refusal(404, 'Пользователь не найден');
    const friendship = { id: randomUUID(), asking: caller.id, asked: asked.id, isAccepted: false };
    friendships.set(friendship.id, friendship);
    house.send([caller.id, asked.id], 'friends:updated');
  });

  house.answer<{ friendshipId: string; action: string }>('POST /api/friends/respond', ({ body }) => {
    const friendship = friendships.get(body.friendshipId);
    if (!friendship) throw new Refusal(404, 'Заявка не найдена');
    friendship.isAccepted = body.action === 'accept';
    if (!friendship.isAccepted) friendships.delete(friendship.id);
    house.send([friendship.asking, friendship.asked], 'friends:updated');
  });
}
