import { Transform } from 'node:stream';
import type { AnswerRules } from './answers';

/** Enough for the name of any event. */
const LONGEST_START = 100;

/** What the rules of a test do to the events of one connection, as filters for the bytes of its WebSocket. */
export function filterEvents(take: AnswerRules['take']) {
  /** Events from the client that want an acknowledgement, by its number. */
  const asked = new Map<string, string>();

  const toServer = eachFrame((text, passOn) => {
    const [, number, name] = /^42(\d+)\["([^"]+)/.exec(text) ?? [];
    if (number && name) asked.set(number, name);
    passOn();
  });

  const toClient = eachFrame(async (text, passOn) => {
    const [, acknowledged] = /^43(\d+)/.exec(text) ?? [];
    const name = acknowledged ? asked.get(acknowledged) : /^42\["([^"]+)/.exec(text)?.[1];
    const rule = name ? take(name) : undefined;
    if (rule?.failure) throw new Error(`The connection breaks before ${name}`);
    const released = rule?.hold?.();
    // A server may be late with an acknowledgement alone. Events never overtake each other.
    if (released && acknowledged) void released.then(passOn);
    else {
      await released;
      passOn();
    }
  });

  return { toServer, toClient };
}

/** The handler sees the start of each frame and passes it on. Later ones wait for its promise. */
function eachFrame(handle: (text: string, passOn: () => void) => Promise<void> | void): Transform {
  let rest = Buffer.alloc(0);
  return new Transform({
    async transform(bytes: Buffer, _encoding, next) {
      rest = Buffer.concat([rest, bytes]);
      try {
        for (let frame = readFrame(rest); frame; frame = readFrame(rest)) {
          const whole = rest.subarray(0, frame.size);
          rest = rest.subarray(frame.size);
          await handle(frame.text, () => this.push(whole));
        }
        next();
      } catch (error) {
        next(error as Error);
      }
    },
  });
}

/** The size of the first frame and the start of its text, once the whole of it is there. */
function readFrame(bytes: Buffer): { size: number; text: string } | null {
  if (bytes.length < 2) return null;
  const isMasked = bytes.readUInt8(1) > 127;
  const shortLength = bytes.readUInt8(1) & 127;
  const lengthEnd = { 126: 4, 127: 10 }[shortLength] ?? 2;
  const start = lengthEnd + (isMasked ? 4 : 0);
  if (bytes.length < start) return null;
  const length = lengthEnd === 2 ? shortLength : Number.parseInt(bytes.toString('hex', 2, lengthEnd), 16);
  if (bytes.length < start + length) return null;

  const text = Buffer.from(bytes.subarray(start, start + Math.min(length, LONGEST_START)));
  if (isMasked)
    for (const [place, byte] of text.entries()) text[place] = byte ^ bytes.readUInt8(start - 4 + (place % 4));
  return { size: start + length, text: text.toString('latin1') };
}
