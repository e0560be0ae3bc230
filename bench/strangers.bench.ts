/*
 * Fills one account's lists through the requests of 202 other accounts, then measures how many
 * bytes the server sends back for them. Strangers come first, each with a friend request, a direct
 * room and a message; hosts follow with groups and invitations. Each sender leaves before the next
 * registers, while anna stays until both sizes are reported. The server is closed even if a step
 * throws.
 */
import { MAX_MESSAGE_TEXT } from '../protocol/limits';
import { type Device, register } from '../server/testing/testPerson';
import { startTestServer } from '../server/testing/testServer';
import { report } from './page';

/** Each writes to the same person, and wants to be a friend. */
const STRANGERS = 200;
/** Each invites that person into as many groups as the server allows. */
const HOSTS = 2;
/**
 * With two hosts this makes 100 group invitations beside the 200 direct rooms.
 */
const GROUPS = 50;

const MIB = 1024 * 1024;
const longText = 'x'.repeat(MAX_MESSAGE_TEXT);
const largest = { replyTo: longText, fileName: 'x'.repeat(4000), forwardedFrom: 'x'.repeat(4000) };
const largestKey = { publicKeyJwk: 'x'.repeat(1000) };
const wide = '\u0001'.repeat(100);

const server = await startTestServer();
const anna = await register(server, 'anna');

async function writeAsStranger(stranger: Device) {
  await stranger.post(`/api/users/${stranger.id}/profile`, {
    statusText: 'x'.repeat(1000),
    profileStyle: { galleryTileCaptions: 'x'.repeat(32_000) },
  });
  await stranger.post('/api/friends/request', { targetUserId: anna.id });
  const { room } = await stranger.post('/api/rooms/dm', { targetUserId: anna.id });
  await stranger.emit('message:send', { roomId: room.id, type: 'text', text: longText, ...largest });
}

async function inviteIntoGroups(host: Device) {
  for (let count = 0; count < GROUPS; count += 1) {
    const { room } = await host.post('/api/rooms/create', { name: wide, type: 'text', encryptedCode: 'x' });
    const invitation = { targetUserId: anna.id, encryptedCodeForTarget: 'x'.repeat(1000) };
    await host.post(`/api/rooms/${room.id}/invite`, invitation);
    await host.emit('message:send', { roomId: room.id, type: 'text', text: longText, ...largest });
  }
}

/**
 * Asks with anna's token, so the lists are hers. The bytes are counted as `fetch` hands them over,
 * so after any decompression.
 */
async function sizeOf(path: string): Promise<number> {
  const answer = await fetch(server.url + path, { headers: { authorization: `Bearer ${anna.token}` } });
  return (await answer.arrayBuffer()).byteLength;
}

try {
  for (let count = 0; count < STRANGERS; count += 1) {
    const stranger = await register(server, `stranger${count}`, largestKey);
    await writeAsStranger(stranger);
    stranger.leave();
  }
  for (let count = 0; count < HOSTS; count += 1) {
    const host = await register(server, `host${count}`, largestKey);
    await inviteIntoGroups(host);
    host.leave();
  }
  const rooms = await anna.rooms();
  const bytes = await sizeOf('/api/rooms');
  console.log(
    `  ${rooms.length} rooms from ${STRANGERS + HOSTS} strangers, ${Math.round(bytes / rooms.length)} bytes each`,
  );
  // Were all 300 rooms listed, 1 MiB would leave each about 3,495 bytes.
  report("somebody's list of rooms after strangers have filled it, in MiB", bytes / MIB, { atMost: 1 });
  report('the same of friends and requests, in MiB', (await sizeOf('/api/friends')) / MIB, { atMost: 0.5 });
  anna.leave();
} finally {
  await server.close();
}
