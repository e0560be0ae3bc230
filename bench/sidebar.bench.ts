/*
 * Checks that typing a letter, searching and receiving a message cost the page about as much with
 * 1000 rooms as with 10. One server holds an account for each size, and a third person writes the
 * messages. Each account gets a page of its own, and every case runs on both in alternating
 * rounds. The best times are then compared, so a slow moment of the machine does not decide.
 */
import type { Page } from 'playwright';
import { INSTANT } from '../e2e/testing/line/line';
import { openTown, PASSWORD, signIn } from '../e2e/testing/people';
import { register } from '../e2e/testing/session/person';
import { messageField, room, searchField } from '../e2e/testing/wide';
import { deriveAuthPassword, deriveMasterKeyV4 } from '../protocol/crypto/derive';
import { generateUserEcdhKeyPair } from '../protocol/crypto/keyPair';
import { generateGroupRoomSecret } from '../protocol/crypto/secrets';
import { encryptString } from '../protocol/crypto/texts';
import { report } from './page';

/**
 * The names serve as usernames too: these two accounts sign in below.
 */
const SIZES = { few: 10, many: 1000 };
const ROUNDS = 5;
const REPEATS = 20;
const KDF_SALT = 'a'.repeat(32);

const masterKey = await deriveMasterKeyV4(PASSWORD, KDF_SALT);
/**
 * Both accounts share the password and the keys, so the slow derivation is done once.
 */
const keys = {
  kdfSalt: KDF_SALT,
  authHash: await deriveAuthPassword(PASSWORD),
  ...(await generateUserEcdhKeyPair(masterKey)),
};
const makeGroup = async (username: string, index: number) => ({
  name: `Беседа ${index}`,
  members: { [username]: { encryptedCode: await encryptString(masterKey, generateGroupRoomSecret()) } },
});
/**
 * Makes 10 + 1000 = 1010 groups, each with the one member whose list it fills.
 */
const town = await openTown({
  line: INSTANT,
  accounts: Object.keys(SIZES).map((username) => ({ username, ...keys })),
  rooms: await Promise.all(
    Object.entries(SIZES).flatMap(([username, count]) =>
      Array.from({ length: count }, (_, index) => makeGroup(username, index)),
    ),
  ),
});
const writer = await register(town.server, 'boris', { line: INSTANT });

/** Somebody with a group open, and a direct chat in the list that receives the messages. */
async function arrive(username: string) {
  const page = await town.desktop();
  await signIn(page, username);
  await room(page, 'Беседа').first().click();
  const [user] = (await writer.session.search(username)).users;
  const { id: roomId } = await writer.session.openDM(user?.id ?? '');
  await writer.session.sendText(roomId, 'Привет');
  // The row of the direct chat has to be there before anything is measured, or its first
  // appearance would count as work of a step.
  await room(page, 'Привет').waitFor();

  const inspector = await page.context().newCDPSession(page);
  // Counts the time that the thread itself works, so waiting for the network or for the next
  // command adds nothing.
  await inspector.send('Performance.enable', { timeDomain: 'threadTicks' });
  const busyMs = async () => {
    const { metrics } = await inspector.send('Performance.getMetrics');
    // The browser reports seconds.
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0);
  };
  return { page, roomId, busyMs };
}

/**
 * A frame's callback runs before the painting and the timeout after it, so the promise resolves
 * once the frame has been drawn.
 */
const nextFrame = (page: Page) => page.evaluate('new Promise((done) => requestAnimationFrame(() => setTimeout(done)))');

type Reader = Awaited<ReturnType<typeof arrive>>;

/** The time that the page's main thread works for one step, painting included. */
async function measure({ page, busyMs }: Reader, step: () => Promise<unknown>): Promise<number> {
  const before = await busyMs();
  for (let count = 0; count < REPEATS; count += 1) {
    await step();
    await nextFrame(page);
  }
  // The mean of 20 steps: 240 ms of work gives 12 ms for each.
  return ((await busyMs()) - before) / REPEATS;
}

const typeInto = (findField: typeof searchField) => async (reader: Reader) => {
  const field = findField(reader.page);
  await field.focus();
  const time = await measure(reader, () => reader.page.keyboard.insertText('б'));
  // Emptied after the clock has been read, so each round types its 20 letters into an empty field
  // at no cost to the result.
  await field.clear();
  return time;
};

/**
 * Shared by both readers, so each text is new and a row still showing an earlier message cannot
 * end the wait.
 */
let sent = 0;
const receive = (reader: Reader) =>
  measure(reader, async () => {
    sent += 1;
    await writer.session.sendText(reader.roomId, `Текст ${sent}`);
    await reader.page.waitForFunction(
      ([roomId, text]) => document.querySelector(`[data-qel-room-row="${roomId}"]`)?.textContent?.includes(text),
      [reader.roomId, `Текст ${sent}`] as const,
    );
  });

try {
  const [few, many] = [await arrive('few'), await arrive('many')];
  const cases = {
    'a letter of a message': typeInto(messageField),
    'a letter of a search': typeInto(searchField),
    'an arriving message': receive,
  };
  for (const [name, run] of Object.entries(cases)) {
    const best = { few: Infinity, many: Infinity };
    for (let round = 0; round < ROUNDS; round += 1) {
      best.few = Math.min(best.few, await run(few));
      best.many = Math.min(best.many, await run(many));
    }
    console.log(`  ${name} takes ${best.many.toFixed(1)} ms, against ${best.few.toFixed(1)} ms`);
    // With 2 ms for the few rooms, the many may take up to 3 ms.
    report(`${name} with ${SIZES.many} rooms, against ${SIZES.few}`, best.many / best.few, { atMost: 1.5 });
  }
} finally {
  writer.close();
  await town.close();
}
