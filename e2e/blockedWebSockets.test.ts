/*
 * Checks that two people can become friends and write to each other while their line refuses
 * WebSockets. Anna uses a phone and boris a desktop, both in one town that is opened before the
 * test and closed after it.
 */
import { afterAll, beforeAll, test } from 'vitest';
import * as compact from './testing/compact';
import { openTown, type PageOnLine, register, type Town } from './testing/people';
import * as wide from './testing/wide';

let town: Town;
let anna: PageOnLine;
let boris: PageOnLine;

beforeAll(async () => {
  town = await openTown({ line: { webSockets: 'refused' } });
  [anna, boris] = await Promise.all([town.phone(), town.desktop()]);
});
// The town is undefined if opening it failed, hence the `?.`.
afterAll(() => town?.close());

test('behind a proxy that refuses WebSockets, people find each other and write, also after a break', async () => {
  await Promise.all([register(anna, 'anna'), register(boris, 'boris')]);
  await wide.requestFriendship(boris, 'anna');
  await compact.acceptFriendship(anna, 'boris');
  await wide.writeTo(boris, 'anna');
  await wide.send(boris, 'Слышно?');
  await compact.openChat(anna, 'boris');
  await compact.message(anna, 'Слышно?').waitFor();

  // Anna writes while boris is cut off, so her message can reach him only after the line is
  // mended. His reply then shows that sending works again too.
  boris.line.cut();
  await compact.send(anna, 'Да');
  boris.line.mend();
  await wide.message(boris, 'Да').waitFor();
  await wide.send(boris, 'Отлично');
  await compact.message(anna, 'Отлично').waitFor();
});
