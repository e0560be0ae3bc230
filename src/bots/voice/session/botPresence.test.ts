/*
 * Runs loadWhenBotJoins() against a fake scene: calls are joined and channel events sent by hand,
 * with a mocked load that creates the bot session. The tests follow a speech that arrives before
 * the session is there, through holding, handover, dropping and a failed load.
 */
import { expect, it, vi } from 'vitest';
import type { Room } from '../../../../protocol/records';
import { createBotScene } from '../testing/botScene';
import { loadWhenBotJoins } from './botPresence';

const speech = { roomId: 'kitchen', speechId: 'greeting' };

function setUp() {
  const scene = createBotScene();
  const load = vi.fn(async () => scene.createBot());
  loadWhenBotJoins(scene.session, scene.call, load);
  return { ...scene, load };
}

it("loads only once this device's call has a bot", () => {
  const { session, joinCall, load } = setUp();
  session.store.setState({ rooms: [{ id: 'kitchen', voiceParticipants: [{ isBot: true }] } as Room] });
  // The bot is in the kitchen, so a call in another room must not load anything.
  joinCall({ roomId: 'porch' });
  expect(load).not.toHaveBeenCalled();
  joinCall();
  expect(load).toHaveBeenCalledOnce();
});

// A transcript event leaves the held speech alone, while a stop clears it before load() resolves.
it.each([
  ['plays', 'voice-bot:transcript', 'greeting'],
  ['drops', 'voice-bot:stop', undefined],
])('%s a speech that came while loading and was followed by %s', async (_, event, played) => {
  const { joinCall, channel, load, player } = setUp();
  joinCall();
  channel.receive('voice-bot:speech', speech);
  channel.receive(event, { roomId: 'kitchen' });
  await load.mock.results[0]?.value;
  expect(player.playing?.speechId).toBe(played);
});

it('does not repeat the greeting when the open panel has loaded the bot session already', async () => {
  const { joinCall, channel, load, player, createBot } = setUp();
  const play = vi.spyOn(player, 'play');
  // The session exists before the speech arrives, so it gets the speech from the channel and again
  // from the loader. The repeated speechId is what stops the second play.
  load.mockResolvedValue(createBot());
  joinCall();
  channel.receive('voice-bot:speech', speech);
  await load.mock.results[0]?.value;
  expect(play).toHaveBeenCalledOnce();
});

it('says that loading failed, and tries again with the next speech', async () => {
  const { joinCall, channel, load, player, notices } = setUp();
  // Only the first load fails. The watcher stays subscribed, so the second speech replaces the
  // held one and loads again.
  load.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  joinCall();
  channel.receive('voice-bot:speech', speech);
  await expect.poll(() => notices).toHaveLength(1);

  channel.receive('voice-bot:speech', { ...speech, speechId: 'second' });
  await expect.poll(() => player.playing?.speechId).toBe('second');
});
