import { request } from 'undici';
import type { Device } from '../../testing/testPerson';
import type { Sample } from './samples';

/** Stands for a value that is too deep for `JSON.stringify`. */
export const DEEP = '<deep>';

export interface Attempt extends Sample {
  /** Sent in place of the fields and the file. */
  raw?: { type: string; body: string };
}

export interface Outcome {
  /** For an event 200 or 403, as its acknowledgement says. */
  status: number;
  text: string;
}

export const isEvent = ({ name }: Sample) => !name.includes(' ');

/** Without a device it is sent without a token. Ids go into the address as they are. */
export async function send(url: string, device: Device | undefined, attempt: Attempt): Promise<Outcome> {
  if (device && isEvent(attempt)) {
    const answer = await device.emit(attempt.name as 'message:send', (attempt.raw?.body ?? attempt.fields) as object);
    return { status: answer.ok ? 200 : 403, text: JSON.stringify(answer) };
  }
  const [method = '', pattern = ''] = attempt.name.split(' ');
  const ids = [...(attempt.ids ?? [])];
  const path = pattern.replace(/:\w+/g, () => ids.shift() ?? '');
  const hasBody = method !== 'GET' && method !== 'DELETE';
  const { type, body } = attempt.raw ?? (hasBody ? bodyOf(attempt) : {});
  const query = hasBody ? '' : `?${new URLSearchParams(textsOf(attempt))}`;
  const headers = { 'content-type': type, authorization: device && `Bearer ${device.token}` };
  const answer = await request(url + path + query, { method, headers, body });
  return { status: answer.statusCode, text: await answer.body.text() };
}

export const FORM = 'multipart/form-data; boundary=edge';

export const formPart = (header: string, content: string) =>
  `--edge\r\nContent-Disposition: form-data; ${header}\r\n\r\n${content}\r\n`;

function bodyOf(sample: Sample): { type?: string; body?: string | Buffer } {
  const { fields = {}, file } = sample;
  if (!file) {
    const deep = '['.repeat(20_000) + ']'.repeat(20_000);
    return { type: 'application/json', body: JSON.stringify(fields).replace(`"${DEEP}"`, deep) };
  }
  if (!file.field) return { type: 'application/octet-stream', body: file.bytes };
  const texts = textsOf(sample).map(([name, text]) => formPart(`name="${name}"`, text));
  const filePart = formPart(`name="${file.field}"; filename="../../a.png"`, file.bytes.toString('latin1'));
  return {
    type: FORM,
    body: Buffer.concat([Buffer.from(texts.join('')), Buffer.from(`${filePart}--edge--`, 'latin1')]),
  };
}

/** A list repeats its name. Node refuses a longer address before any route sees it. */
function textsOf({ fields = {} }: Sample): [string, string][] {
  return Object.entries(fields).flatMap(([name, value]) =>
    [value]
      .flat()
      .map((one): [string, string] => [name, (typeof one === 'string' ? one : JSON.stringify(one)).slice(0, 9000)]),
  );
}
