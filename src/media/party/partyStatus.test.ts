import { EventEmitter } from 'node:events';
import { expect, it, vi } from 'vitest';
import type { Session } from '../../core/session/session';
import { standInEnvironment, standInSession } from '../../widgets/testing/standInSession';
import { partyStatusOf } from './partyStatus';

it('asks for the lobby after a change of a party only while somebody sees it, or an invitation may be used up', async () => {
  const answer = { rooms: [], invites: [{ id: 'p2', name: 'Премьера' }] };
  const apiFetch = vi.fn(async () => answer);
  const server = standInEnvironment({ apiFetch: apiFetch as never, getAuthToken: () => 'token' });
  const environment = { ...server, closeNotifications: () => undefined };
  const channel = Object.assign(new EventEmitter(), { connected: true });
  // Connects at once, so creating the status already starts a first load.
  const registerAbility = ({ onChannel }: { onChannel(channel: unknown): void }) => onChannel(channel);
  const session = standInSession({}, { environment, registerAbility } as unknown as Partial<Session>);
  const status = partyStatusOf(session);
  const requestsAfter = async (act: () => unknown) => {
    apiFetch.mockClear();
    act();
    // A timer runs after the pending promise callbacks, so requests started by the event are
    // counted.
    await new Promise((resolve) => setTimeout(resolve));
    return apiFetch.mock.calls.length;
  };
  const change = (id: string) => () => channel.emit('wp:state', { party: { id } });
  // Lets the first load finish outside the counts; it also stores the invitation to p2 that the
  // next checks rely on.
  await requestsAfter(() => undefined);

  expect(await requestsAfter(change('p1'))).toBe(0);
  // Nobody watches the lobby yet, but p2 matches the stored invitation, whereas p1 above didn't.
  expect(await requestsAfter(change('p2'))).toBe(1);
  let leave = () => {};
  expect(
    await requestsAfter(() => {
      leave = status.followLobby();
    }),
  ).toBe(1);
  expect(await requestsAfter(change('p1'))).toBe(1);
  leave();
  expect(await requestsAfter(change('p1'))).toBe(0);
});
