/*
 * Uses up what one person may send to others in one way, then tries the other ways, to show that
 * events and HTTP requests draw on the same allowance. The clock stands still from the moment the
 * chat is open, so nothing is given back while a test runs. What must go on regardless is tried
 * last: the other person's own actions and a change of password.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { register } from '../testing/testPerson';
import { startTestServer } from '../testing/testServer';

/** It holds one message of Anna's. */
async function openDirectChat() {
  const server = await startTestServer();
  const [anna, boris] = [await register(server, 'anna'), await register(server, 'boris')];
  onTestFinished(async () => {
    for (const device of [anna, boris]) device.leave();
    await server.close();
  });
  const { id: roomId } = (await anna.post('/api/rooms/dm', { targetUserId: boris.id })).room;
  const { id: messageId } = await anna.send(roomId, 'x');
  // On a slow machine much would be allowed again meanwhile.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
  onTestFinished(() => clock.mockRestore());
  return { anna, boris, roomId, messageId };
}

it('lets nobody keep the pages of others busy with trifles', async () => {
  const { anna, boris, roomId, messageId } = await openDirectChat();
  await anna.emit('voice:join', { roomId });
  const reaction = { messageId, emoji: '👍' };
  const trifles = {
    'typing:start': { roomId },
    'typing:stop': { roomId },
    'message:reaction': reaction,
    'voice:update-state': { roomId, speaking: true },
    'voice:join': { roomId },
  } as const;
  // All are sent without waiting for each other; the answers tell how many were accepted before
  // the allowance ran out.
  const flood = Array.from({ length: 2500 }, () => anna.emit('message:reaction', reaction));
  const taken = (await Promise.all(flood)).filter(({ ok }) => ok).length;
  expect(taken).toBeGreaterThan(1000);
  expect(taken).toBeLessThan(2500);
  // What one way has used up is missing in the others.
  for (const [event, payload] of Object.entries(trifles)) {
    // The event's name as the message tells which round of the loop failed.
    expect(await anna.emit(event as keyof typeof trifles, payload), event).toMatchObject({ ok: false });
  }
  const path = `/api/rooms/${roomId}/pin`;
  expect((await anna.call('POST', path, { messageId })).status).toBe(429);
  expect((await boris.emit('typing:start', { roomId })).ok).toBe(true);
});

it('lets nobody fill the line of somebody else, in whatever way', async () => {
  const { anna, boris, roomId, messageId } = await openDirectChat();
  const text = 'x'.repeat(64 * 1024);
  const profileStyle = { id: 'x'.repeat(30_000) };
  const countUntilRefused = async (act: () => Promise<{ status?: number; ok?: unknown }>) => {
    let done = 0;
    // Events answer with ok, HTTP requests with a status. Stopping at 500 keeps a missing limit
    // from looping forever, and the count of 500 then fails the expectation.
    for (let answer = await act(); done < 500 && (answer.ok || answer.status === 200); answer = await act()) done += 1;
    return done;
  };

  const edited = await countUntilRefused(() => anna.call('PATCH', `/api/messages/${messageId}`, { text }));
  // At 64 KB each, 200 edits are about 13 MB that must still get through.
  expect(edited).toBeGreaterThan(200);
  expect(edited).toBeLessThan(500);
  // What one way has used up is missing in the others.
  expect(await countUntilRefused(() => anna.emit('message:send', { roomId, type: 'text', text }))).toBeLessThan(100);
  const changeProfile = () => anna.call('POST', `/api/users/${anna.id}/profile`, { profileStyle });
  expect(await countUntilRefused(changeProfile)).toBeLessThan(100);
  const setUpBot = () => anna.call('PATCH', `/api/voice-bot/${roomId}/config`, { traits: 'x' });
  expect(await countUntilRefused(setUpBot)).toBeLessThan(100);
  for (const device of [anna, boris]) await device.emit('voice:join', { roomId });
  const signal = { type: 'candidate', candidate: { candidate: text } };
  expect(await countUntilRefused(() => anna.emit('voice:signal', { to: boris.socket.id, signal }))).toBeLessThan(100);
  await boris.send(roomId, text);
  // Or a thief with the token could keep its owner from ending that.
  const passwords = { oldAuthHash: 'wrong', newAuthHash: 'x', kdfSalt: 'x' };
  // 403 is the answer to the wrong old password, so the request got as far as that check; a
  // used-up allowance would have given 429.
  expect((await anna.call('POST', '/api/auth/change-password', passwords)).status).toBe(403);
});

it('counts nothing that only the own devices get', async () => {
  const { anna, roomId } = await openDirectChat();
  const { room } = await anna.post('/api/rooms/saved', { encryptedCode: 'x' });
  const long = 'x'.repeat(64 * 1024);
  // Text and replyTo together make 128 KB a message, about 19.7 MB in all.
  for (let count = 0; count < 150; count += 1) await anna.send(room.id, long, { replyTo: long });
  await anna.send(roomId, 'x');
});
