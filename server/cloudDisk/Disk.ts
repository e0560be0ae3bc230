import { createReadStream } from 'node:fs';
import { Readable } from 'node:stream';
import type { YaDiskQuota, YaDiskTestResult } from '../../protocol/cloudDisk';
import { readCount, readText } from '../../protocol/untrusted';
import type { Server } from '../base/context';
import { isRecord } from '../base/json';
import { Refusal } from '../base/refusal';
import { type ByteRange, contentRange } from './byteRange';
import { type DiskRoot, type DiskSettings, diskSettings, NO_ACCOUNT, type Tokens } from './diskSettings';
import {
  failureText,
  isRefusedWith,
  type JsonAnswer,
  noConnection,
  type Provider,
  type RequestOptions,
  refusedWith,
  unexpectedAnswer,
} from './provider';

const API_URL = 'https://cloud-api.yandex.net/v1/disk';
const REDIRECT_STATUSES = [301, 302, 303, 307, 308];
const MAX_REDIRECTS = 5;

export const notConnected = () => new Refusal(503, 'Яндекс Диск не подключён');

/** The disk of the account whose token is stored. Each call reads the token anew: it may be renewed at any time. */
export class Disk {
  readonly #apiUrl: string;

  constructor(
    private readonly server: Server,
    private readonly provider: Provider,
  ) {
    this.#apiUrl = server.settings.cloudDiskApiUrl ?? API_URL;
  }

  get settings(): DiskSettings {
    return diskSettings.read(this.server);
  }

  /** Stores the tokens and tries them. They stay if that fails: the disk may only be out of reach. */
  connect(tokens: Partial<Tokens>): Promise<YaDiskTestResult> {
    diskSettings.update(this.server, { ...NO_ACCOUNT, ...tokens });
    return this.check();
  }

  /** Reaches the disk and prepares the folder. The outcome shows in the settings. */
  async check(): Promise<YaDiskTestResult> {
    const { token } = this.settings;
    if (!token) throw notConnected();
    try {
      const quota = await this.quota();
      const folderPath = await this.prepareFolder();
      this.#updateAccount(token, { connected: true, accountLogin: quota?.accountLogin, lastError: '' });
      return { quota, folderPath };
    } catch (error) {
      this.#updateAccount(token, { lastError: failureText(error) });
      throw error;
    }
  }

  /** Undefined where the token lacks the right to it: the disk may work all the same. */
  async quota(): Promise<YaDiskQuota | undefined> {
    const answer = await this.#call('');
    if (answer.status === 403) return undefined;
    const { total_space, used_space, max_file_size, is_paid, user } = requireStatus(answer, 200);
    return {
      limitBytes: readCount(total_space) ?? 0,
      usageBytes: readCount(used_space) ?? 0,
      maxFileSizeBytes: readCount(max_file_size) ?? 0,
      paid: is_paid === true,
      accountLogin: isRecord(user) ? readText(user.login) : '',
    };
  }

  /** Creates the folder when it is missing, and returns its path. */
  async prepareFolder(): Promise<string> {
    const { token, rootMode, folderName } = this.settings;
    const create = async (root: DiskRoot) => {
      const path = `${root}:/${folderName}`;
      const answer = await this.#call(`/resources?${pathQuery(path)}`, { method: 'PUT' });
      if (answer.body.error !== 'DiskPathPointsToExistentDirectoryError') requireStatus(answer, 201);
      if (rootMode === 'auto') this.#updateAccount(token, { autoRoot: root });
      return path;
    };
    if (rootMode !== 'auto') return create(rootMode);
    // A token may be good for the application's folder alone.
    return create('disk').catch((error) => (isRefusedWith(error, 403) ? create('app') : Promise.reject(error)));
  }

  /** The provider has taken the bytes, which doesn't mean that it has stored them: ask `storedSize`. */
  async upload(path: string, localPath: string, size: number, signal: AbortSignal): Promise<void> {
    const href = await this.#link(`/resources/upload?${pathQuery(path)}&overwrite=true`, signal);
    const body = createReadStream(localPath, { highWaterMark: 512 * 1024 });
    try {
      const headers = { 'content-length': String(size) };
      const answer = await this.provider.send(href, { method: 'PUT', headers, body, signal });
      await answer.body.dump();
      if (answer.statusCode !== 201 && answer.statusCode !== 202) throw refusedWith(answer.statusCode);
    } finally {
      body.destroy();
    }
  }

  /** Undefined while the file isn't there. */
  async storedSize(path: string, signal: AbortSignal): Promise<number | undefined> {
    const answer = await this.#call(`/resources?${pathQuery(path)}&fields=size`, { signal });
    return answer.status === 404 ? undefined : readCount(requireStatus(answer, 200).size);
  }

  /** Exactly the bytes of the range, from a file of this size. */
  async download(path: string, size: number, range: ByteRange, signal: AbortSignal): Promise<Readable> {
    const length = range.end - range.start + 1;
    const isPart = length < size;
    const href = await this.#link(`/resources/download?${pathQuery(path)}`, signal);
    const wanted: Record<string, string> = isPart ? { range: `bytes=${range.start}-${range.end}` } : {};
    const { statusCode, headers, body } = await this.#followRedirects(href, wanted, signal);

    const isAsked = isPart
      ? statusCode === 206 && headers['content-range'] === contentRange(range, size)
      : statusCode === 200;
    if (isAsked && Number(headers['content-length'] ?? length) === length) {
      // It may fail before anybody reads it.
      body.on('error', () => {});
      return Readable.from(exactly(length, body), { objectMode: false });
    }
    await body.dump();
    throw statusCode < 300 ? unexpectedAnswer() : refusedWith(statusCode);
  }

  async delete(path: string): Promise<void> {
    // In the bin it would still take up the space.
    const answer = await this.#call(`/resources?${pathQuery(path)}&permanently=true`, { method: 'DELETE' });
    requireStatus(answer, 204, 202, 404);
  }

  /** Only the first host gets the token. */
  async #followRedirects(href: URL, headers: Record<string, string>, signal: AbortSignal) {
    let url = href;
    let answer = await this.provider.send(url, { headers: { ...headers, ...authorization(this.#token()) }, signal });
    for (let count = 0; REDIRECT_STATUSES.includes(answer.statusCode) && count < MAX_REDIRECTS; count += 1) {
      await answer.body.dump();
      url = this.#readUrl(answer.headers.location, url);
      answer = await this.provider.send(url, { headers, signal });
    }
    return answer;
  }

  /** Links are short-lived: each transfer asks for its own. */
  async #link(address: string, signal: AbortSignal): Promise<URL> {
    return this.#readUrl(requireStatus(await this.#call(address, { signal }), 200).href);
  }

  #readUrl(text: unknown, base?: URL): URL {
    const url = typeof text === 'string' && URL.canParse(text, base?.href) ? new URL(text, base) : null;
    // Never less protected than the API itself.
    if (!url || (url.protocol !== 'https:' && !this.#apiUrl.startsWith(`${url.protocol}//`))) throw unexpectedAnswer();
    return url;
  }

  async #call(address: string, options: RequestOptions = {}): Promise<JsonAnswer> {
    const token = this.#token();
    const headers = { ...authorization(token), accept: 'application/json' };
    const answer = await this.provider.call(this.#apiUrl + address, { ...options, headers });
    if (answer.status === 401) this.#updateAccount(token, { connected: false, lastError: refusedWith(401).message });
    return answer;
  }

  #token(): string {
    const { token } = this.settings;
    if (!token) throw notConnected();
    return token;
  }

  /** An answer about a token that has been replaced or forgotten meanwhile changes nothing. */
  #updateAccount(token: string, changes: Partial<DiskSettings>): void {
    if (this.settings.token === token) diskSettings.update(this.server, changes);
  }
}

/** The reader has been promised this length, and would wait for missing bytes for ever. */
async function* exactly(length: number, body: Readable): AsyncGenerator<Buffer> {
  let left = length;
  try {
    for await (const piece of body) {
      left -= piece.length;
      if (left < 0) break;
      yield piece;
    }
  } catch {
    throw noConnection();
  }
  if (left !== 0) throw unexpectedAnswer();
}

const authorization = (token: string) => ({ authorization: `OAuth ${token}` });
const pathQuery = (path: string) => `path=${encodeURIComponent(path)}`;

function requireStatus({ status, body }: JsonAnswer, ...expected: number[]): JsonAnswer['body'] {
  if (!expected.includes(status)) throw refusedWith(status);
  return body;
}
