/*
 * Holds an avatar upload open by leaving its form unfinished, deletes the room meanwhile, then
 * ends the form and expects a 404 and an empty folder.
 */
import { PassThrough } from 'node:stream';
import { request } from 'undici';
import { expect, it, onTestFinished } from 'vitest';
import { STICKER_FILES } from '../testing/stickerFiles';
import { makeGroup, register } from '../testing/testPerson';
import { startTestServer } from '../testing/testServer';

it('leaves no picture behind whose room was deleted during the upload', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  const room = `/api/rooms/${await makeGroup(anna)}`;
  const body = new PassThrough();
  body.write('--edge\r\nContent-Disposition: form-data; name="avatar"; filename="a"\r\n\r\n');
  body.write(STICKER_FILES.png);
  const headers = { authorization: `Bearer ${anna.token}`, 'content-type': 'multipart/form-data; boundary=edge' };
  const answer = request(`${server.url}${room}/avatar`, { method: 'POST', headers, body });
  // A file in the folder shows that the server is in the middle of receiving. Deleting the room
  // any earlier could have the request refused before it stored anything.
  await expect.poll(server.uploads).toHaveLength(1);

  await anna.call('DELETE', room);
  body.end('\r\n--edge--');
  expect((await answer).statusCode).toBe(404);
  await expect.poll(server.uploads).toEqual([]);
});
