import type { EventChannel } from '../../../src/core/session/environment';
import type { Transport } from './device';

type Fields = Record<string, unknown>;

/** What only our server puts into an answer, by the path of its request. These fields go at any depth. */
const ADDED_TO_ANSWERS: [RegExp, string[]][] = [
  [/^\/api\/rooms/, ['earlierCodes']],
  [/^\/api\/rooms\/create$/, ['encryptedCode']],
  [/^\/api\/(users|dev)\//, ['encryptedPrivateKey', 'kdfSalt', 'kdfVersion']],
  [/^\/api\/auth\/(change-password|upgrade-kdf)$/, ['user']],
  [/^\/api\/rooms\/[^/]+\/rename$/, ['room']],
];

/** What only our server reads in a request. */
const ADDED_TO_REQUESTS: [RegExp, string[]][] = [
  [/\/(invite|rekey|save-encrypted-code|change-password|upgrade-kdf)$/, ['keyEpoch']],
  [/\/save-encrypted-code$/, ['encryptedKeyHistory']],
];

/** Makes our server look like one without our additions, which the client must never need. */
export function createPlainTransport() {
  /** The paths of all requests. */
  const requests: string[] = [];

  const plainFetch: typeof fetch = async (target, init) => {
    const { pathname } = new URL(String(target));
    const strip = (json: string, table: typeof ADDED_TO_ANSWERS) => {
      const names = table.flatMap(([pattern, fields]) => (pattern.test(pathname) ? fields : []));
      return JSON.stringify(JSON.parse(json), (name, value) => (names.includes(name) ? undefined : value));
    };
    requests.push(pathname);
    const body = typeof init?.body === 'string' ? strip(init.body, ADDED_TO_REQUESTS) : init?.body;
    const response = await fetch(target, { ...init, body });
    return new Response(strip(await response.text(), ADDED_TO_ANSWERS), { status: response.status });
  };

  return { fetch: plainFetch, watch, requests } satisfies Transport & Fields;
}

function watch(channel: EventChannel): void {
  // Without `needsNewestKey` no `isKeyOutdated` comes back.
  channel.onAnyOutgoing((name: string, payload: Fields) => {
    if (name === 'message:send') delete payload.needsNewestKey;
  });
  const receiver = channel as unknown as { emitEvent(parts: [string, Fields?]): void };
  const deliver = receiver.emitEvent.bind(channel);
  receiver.emitEvent = (parts) => {
    const [name, payload] = parts;
    // A new direct chat shows only with its first message.
    if (name === 'room:added' && payload?.type === 'dm') return;
    delete payload?.earlierCodes;
    deliver(parts);
  };
}
