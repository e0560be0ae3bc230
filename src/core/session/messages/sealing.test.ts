import { expect, it, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { decryptString } from '../../../../protocol/crypto/texts';
import type { OutgoingMessage, Room } from '../../../../protocol/records';
import { compact, wide } from '../layoutPolicy';
import type { SessionCore } from '../sessionContext';
import { makeMessage, makeRoom, makeState, openGroup } from '../testing/testRecords';
import { createMessageOperations } from './messageOperations';
import { type Outbox, OutdatedKey } from './outbox';
import { createSending } from './sending';

/** A group whose key changes whenever somebody asks for it. */
function openRestlessGroup() {
  const open = openGroup(makeMessage('m1', { keyEpoch: 2 }));
  const store = createStore(() => makeState({ rooms: [makeRoom('group', { keyEpoch: 3 })], open }));
  const roomKey = vi.fn(async ({ keyEpoch }: Room, wanted?: number) => {
    store.setState({ rooms: [makeRoom('group', { keyEpoch: 4 })] });
    return { key: await deriveGroupRoomKey('some secret'), keyEpoch: wanted ?? keyEpoch };
  });
  const sent: OutgoingMessage[] = [];
  const refusals: Error[] = [];
  const send: Outbox['send'] = async (_, message) => {
    sent.push(message);
    const refusal = refusals.shift();
    if (refusal) throw refusal;
  };
  const kept = new Set<string>();
  const hold: Outbox['hold'] = (_, { text }) => {
    kept.add(text);
    return { release: () => kept.delete(text), giveBack: () => undefined };
  };
  const core = {
    store,
    keyring: { roomKey },
    channel: { connected: () => ({}) },
    journal: { during: (work: (since: []) => Promise<unknown>) => work([]) },
    environment: { server: { apiFetch: async () => ({}) } },
    getPolicy: () => compact,
    reloadRooms: async () => undefined,
  } as unknown as SessionCore;
  return { core, outbox: { send, hold } as Outbox, roomKey, sent, refusals, kept };
}

it('labels a text with the epoch of the key that sealed it', async () => {
  const { core, outbox, sent } = openRestlessGroup();
  await createSending(core, outbox).sendText('group', 'Привет');
  expect(sent[0]?.keyEpoch).toBe(3);
});

it('seals a text again when the room got a new key on the way', async () => {
  const { core, outbox, sent, refusals } = openRestlessGroup();
  refusals.push(new OutdatedKey('Ключ беседы сменился'));
  await createSending(core, outbox).sendText('group', 'Привет');
  expect(sent.map(({ keyEpoch }) => keyEpoch)).toEqual([3, 4]);
  expect(sent[0]?.text).not.toBe(sent[1]?.text);
});

it('keeps refused texts on the device, and ahead of later ones, until the new key is there', async () => {
  const { core, outbox, sent, refusals, kept } = openRestlessGroup();
  let finishLoading = () => {};
  const loaded = new Promise<void>((resolve) => (finishLoading = resolve));
  core.reloadRooms = () => loaded;
  refusals.push(new OutdatedKey(''), new OutdatedKey(''));
  const { sendText } = createSending(core, outbox);
  const first = [sendText('group', 'раз'), sendText('group', 'два')];
  await vi.waitFor(() => expect([...kept]).toEqual(['раз', 'два']));
  const later = sendText('group', 'три');
  finishLoading();
  await Promise.all([...first, later]);

  const key = await deriveGroupRoomKey('some secret');
  expect(await Promise.all(sent.slice(2).map(({ text }) => decryptString(key, text)))).toEqual(['раз', 'два', 'три']);
  expect(kept.size).toBe(0);
});

it('seals a text again that had waited for the connection', async () => {
  const { core, outbox, sent, refusals } = openRestlessGroup();
  const { connected } = core.channel;
  core.channel.connected = () => null;
  core.getPolicy = () => wide;
  const sending = createSending(core, outbox);
  await sending.sendText('group', 'Привет');
  core.channel.connected = connected;
  refusals.push(new OutdatedKey(''));
  sending.releaseHeld(Promise.resolve());
  await vi.waitFor(() => expect(sent).toHaveLength(2));
});

it('seals a changed text for the epoch of its message', async () => {
  const { core, roomKey } = openRestlessGroup();
  await createMessageOperations(core, async () => null).editMessage('group', 'm1', 'Иначе');
  expect(roomKey).toHaveBeenCalledWith(expect.anything(), 2);
});
