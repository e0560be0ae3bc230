/*
 * Sends samples of requests and events to a running server and checks what comes back, what is
 * stored and what other people hear of it. The first test makes sure that the samples cover the
 * server, on which the other two rely. The second sends them as people who lack the right, the
 * third sends them with spoiled ids, fields and bodies. Each test starts its own scene, because
 * samples change it. The two sweeps gather failures in a list and compare it with an empty one at
 * the end, so one run shows them all.
 */
import { expect, it, vi } from 'vitest';
import { Fields } from '../base/fields';
import { nestedLists } from '../testing/testPerson';
import { type Right, type Sample, samplesFor } from './testing/samples';
import { type Attempt, DEEP, FORM, formPart, isEvent, send } from './testing/send';
import { SECRETS, startSweepScene } from './testing/sweepScene';

// The scene fails a test in which the server has logged an error, as it does for every fault of its own.

const WITHOUT_THE_RIGHT = {
  nobody: [],
  account: ['nobody'],
  member: ['nobody', 'stranger', 'removed', 'developer'],
  owner: ['nobody', 'stranger', 'removed', 'developer', 'member'],
  developer: ['nobody', 'stranger', 'owner'],
} as const satisfies Record<Right, string[]>;

const JUNK_VALUES = [
  null,
  true,
  -1.5,
  1e308,
  ['a', null],
  { toString: 1, length: 1e9 },
  'a\ud83d',
  '\0',
  '../../qel.db',
  '__proto__',
  'x'.repeat(50_000),
];
/**
 * Already percent-encoded, because `send` puts ids into the address untouched. `%2F` keeps the
 * slashes inside one parameter, and `%ED%A0%BD` is not valid UTF-8.
 */
const JUNK_IDS = ['%00', '%ED%A0%BD', '..%2F..%5Cqel.db', '__proto__', 'x'.repeat(5000)];
const JUNK_BODIES = [
  { type: 'application/json', body: 'null' },
  { type: 'application/json', body: '{"a":' },
  { type: 'text/plain', body: 'text' },
  { type: FORM, body: `${formPart('name="__proto__"', 'a')}--edge--` },
];

it('has a sample for every route and event of the server', async () => {
  const scene = await startSweepScene();
  // A set, because an event may have several samples: `wp:playback:action` has four.
  const sampled = new Set(samplesFor(scene).map(({ name }) => name));
  expect([...scene.routes, ...scene.server.eventNames()].sort()).toEqual([...sampled].sort());
});

it('refuses everybody who lacks the right, changes nothing and tells nobody', async () => {
  const scene = await startSweepScene();
  const { server, people } = scene;
  const takeEvents = async () => (await Promise.all(Object.values(people).map((one) => one.eventNames()))).flat();
  // SQLite's `total_changes()` counts every row changed over the connection, so it rises even if a
  // value is written and then put back.
  const stored = () => [server.rows('SELECT total_changes() AS changes'), server.uploads()];
  // The result is dropped: events from building the scene must not count against the requests
  // below.
  await takeEvents();
  const before = stored();

  const gained: string[] = [];
  for (const sample of samplesFor(scene)) {
    for (const who of WITHOUT_THE_RIGHT[sample.right]) {
      // Without a token there is no event channel.
      if (who === 'nobody' && isEvent(sample)) continue;
      const { status } = await send(server.url, who === 'nobody' ? undefined : people[who], sample);
      // Somebody with an account may also get 404, which doesn't reveal whether the thing exists.
      const refusals = who === 'nobody' ? [401, 403] : [403, 404];
      // An ignored sample may answer with any status, but the checks after the loop still cover
      // its effects.
      if (!refusals.includes(status) && !sample.isIgnored) gained.push(`${sample.name} as ${who}: ${status}`);
    }
  }
  expect(gained).toEqual([]);
  expect(await takeEvents()).toEqual([]);
  expect(stored()).toEqual(before);
});

// Thousands of requests, on a machine that has other work too.
it('withstands junk in every field, and gives no secret away', { timeout: 300_000 }, async () => {
  const scene = await startSweepScene();
  const { server, people } = scene;
  const faults: string[] = [];

  for (const sample of samplesFor(scene)) {
    // The owner also sends the samples whose right is "nobody" or "account".
    const device = people[sample.by ?? (sample.right === 'developer' ? 'developer' : 'owner')];
    const secrets = scene.secretsFrom(device);
    const statuses = new Set<number>();
    async function attempt(label: string, changes: Partial<Attempt>): Promise<void> {
      const { status, text } = await send(server.url, device, { ...sample, ...changes });
      statuses.add(status);
      // A refusal has to explain itself in Russian, so an error text without a Cyrillic letter
      // counts as a fault.
      const isUnexplained = status >= 400 && !/[а-яё]/i.test(text);
      if (status === 500 || /Ошибка сервера/.test(text) || isUnexplained || secrets.some((one) => text.includes(one))) {
        faults.push(`${sample.name}, ${label.slice(0, 60)}: ${status} ${text.slice(0, 100)}`);
      }
    }

    // One id is spoiled at a time. A route with two parameters gets 2 × 5 = 10 requests, each with
    // the other id intact.
    for (const [index] of (sample.ids ?? []).entries()) {
      for (const id of JUNK_IDS) await attempt(id, { ids: sample.ids?.with(index, id) });
    }
    // Junk goes first: once the sample has done its work, a repetition may be refused before any field is read.
    await junkFields(sample, sample.fields ?? {}, attempt);
    // The unchanged sample does two jobs here: it should reach the expected status, and it shows
    // which fields the handler reads.
    const read = await fieldsReadBy(() => attempt('as it is', {}));
    // The quoted name is looked for at any depth, so a field nested in the sample isn't tried
    // again as a top one.
    const optional = read.filter((name) => !JSON.stringify(sample.fields ?? {}).includes(`"${name}"`));
    await junkFields(sample, Object.fromEntries(optional.map((name) => [name, null])), attempt);
    if (!sample.name.startsWith('GET')) for (const raw of junkBodies(sample)) await attempt(raw.body, { raw });
    // Else the junk has not come far, and the refusals of the test above prove little.
    if (!statuses.has(sample.refusal ?? 200)) faults.push(`${sample.name} got only ${[...statuses]}`);
  }

  expect(faults).toEqual([]);
  const told = Object.values(people).flatMap((person) => {
    const events = JSON.stringify(person.received);
    return scene.secretsFrom(person).filter((secret) => events.includes(secret));
  });
  expect(told).toEqual([]);
  expect(SECRETS.flatMap(server.findRawTraces)).toEqual([]);
});

/** Tries each junk value in the place of each of the `targets`, and of everything inside them. */
async function junkFields(
  sample: Sample,
  targets: object,
  attempt: (label: string, changes: Partial<Attempt>) => Promise<void>,
): Promise<void> {
  // An event carries a real nested list. A request carries the marker, which `bodyOf` replaces
  // with 20,000 brackets in the finished JSON.
  const deep = isEvent(sample) ? JSON.parse(nestedLists(500)) : DEEP;
  for (const junk of [...JUNK_VALUES, deep]) {
    for (const [place, spoiled] of withJunk(targets, junk)) {
      await attempt(`${place} = ${JSON.stringify(junk)}`, { fields: { ...sample.fields, [place]: spoiled } });
    }
  }
}

/** For each place in the value, the top field that holds it, with the junk in that place. */
function withJunk(value: unknown, junk: unknown): [string, unknown][] {
  // With `{ a: { b: 1 } }` the result is `['a', junk]` and `['a', { b: junk }]`. A plain value or
  // null has no places inside, which ends the recursion. Lists work too, with their indexes as
  // names.
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([name, inner]) => {
    const copies = withJunk(inner, junk).map(([key, spoiled]) =>
      Object.assign(structuredClone(inner), { [key]: spoiled }),
    );
    return [junk, ...copies].map((one): [string, unknown] => [name, one]);
  });
}

/** So that a new field gets its junk without being listed. */
async function fieldsReadBy(work: () => Promise<void>): Promise<string[]> {
  // The spy still calls the real method, and it sees the server's reads because the server runs in
  // this process.
  const reads = vi.spyOn(Fields.prototype, 'value');
  await work();
  const names = new Set(reads.mock.calls.map(([name]) => name));
  reads.mockRestore();
  return [...names];
}

function junkBodies({ file }: Sample): { type: string; body: string }[] {
  // This includes the upload chunk, whose file has no field because its bytes are the whole body.
  if (!file?.field) return JUNK_BODIES;
  const part = formPart(`name="${file.field}"; filename="a"`, 'neither a picture nor a sound');
  const forms = [
    part,
    `${part}--edge--`,
    `${part.repeat(20)}--edge--`,
    `${formPart(`name="${file.field}"; filename=""`, '')}--edge--`,
    `${formPart('name="emoji"\r\nContent-Type: application/json', '{"a":')}${part}--edge--`,
    `${formPart('filename="a"', 'a')}--edge--`,
    '--edge\r\nContent-Dis',
  ];
  // The first form has a type without a boundary, so its parts can't be told apart.
  return [...JUNK_BODIES, { type: 'multipart/form-data', body: part }, ...forms.map((body) => ({ type: FORM, body }))];
}
