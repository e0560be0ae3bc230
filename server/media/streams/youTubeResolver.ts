import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { YOUTUBE_FULL_ID_RE, youTubeWatchUrl } from '../../../protocol/media/links';
import { MAX_TITLE_LENGTH } from '../../../protocol/media/titles';
import { readCount, readList, readNumber, readRecord, readText } from '../../../protocol/untrusted';
import type { Server } from '../../base/context';
import { OpenCounts } from '../../base/openCounts';
import { Queues } from '../../base/queues';
import { RecentValues } from '../../base/recentValues';
import { Refusal } from '../../base/refusal';
import { WorkPool } from '../../base/workPool';

const ARGUMENTS = [
  ['--ignore-config', '--no-cache-dir', '--no-playlist', '--no-warnings'],
  ['--socket-timeout', '10'],
  ['--use-extractors', 'youtube'],
  // The default client may offer no format with both picture and sound.
  ['--extractor-args', 'youtube:player_client=default,android'],
  ['--dump-single-json', '--'],
].flat();

const RUN_LIMITS = { timeout: 40_000, maxBuffer: 32 * 1024 * 1024, killSignal: 'SIGKILL' } as const;
const MAX_RUNNING = 2;
/** A player asks for one at a time, and a person may have several devices. */
const MAX_PER_PERSON = 4;
const REMEMBERED_VIDEOS = 200;
/** The addresses in an answer expire. */
const ANSWER_LIFETIME_MS = 30 * 60 * 1000;
const USUAL_HEIGHT = 360;

const FAILURES = {
  invalid_id: [400, 'Некорректная ссылка или идентификатор видео YouTube.'],
  busy: [429, 'Сервер сейчас загружает другие видео YouTube. Попробуйте через минуту.'],
  resolve_failed: [502, 'Сервер не смог получить это видео с YouTube.'],
  no_stream: [502, 'У этого видео нет потока, который сервер может передать.'],
  unavailable: [503, 'Чтобы смотреть YouTube через сервер, на нём нужно установить программы yt-dlp и Deno.'],
} as const;

export function youTubeFailure(code: keyof typeof FAILURES): Refusal {
  const [status, text] = FAILURES[code];
  return new Refusal(status, text, { ok: false, code });
}

export interface YouTubeFormat {
  /** Such as "360p". */
  id: string;
  height: number;
  /** Never leaves the server. */
  url: string;
  headers: Record<string, string>;
}

export interface YouTubeVideo {
  title: string;
  artist: string;
  duration: number;
  /** At least one, the highest first. */
  formats: YouTubeFormat[];
}

/** Asks the program yt-dlp for streams that a media element can play. */
export class YouTubeResolver {
  readonly #program: string;
  readonly #videos: RecentValues<YouTubeVideo>;
  readonly #running = new Map<string, Promise<YouTubeVideo>>();
  readonly #queues = new Queues();
  readonly #runs = new WorkPool(MAX_RUNNING);
  readonly #asked = new OpenCounts();
  readonly #shutdown = new AbortController();

  constructor({ http, settings, now }: Server) {
    this.#program = settings.ytDlp ?? 'yt-dlp';
    this.#videos = new RecentValues(REMEMBERED_VIDEOS, { lifetimeMs: ANSWER_LIFETIME_MS, now });
    http.addHook('onClose', async () => this.#shutdown.abort());
  }

  /** Takes an id, never a user's link: the program follows any address, local ones too. */
  async resolve(videoId: string, userId: string): Promise<YouTubeVideo> {
    if (!YOUTUBE_FULL_ID_RE.test(videoId)) throw youTubeFailure('invalid_id');
    return this.#find(videoId) ?? this.#enqueue(videoId, userId);
  }

  /** For an answer whose addresses have expired. Somebody else may have replaced it already. */
  renew(videoId: string, userId: string, expired: YouTubeVideo): Promise<YouTubeVideo> {
    if (this.#videos.get(videoId) === expired) this.#videos.delete(videoId);
    return this.resolve(videoId, userId);
  }

  /** Not while somebody else only waits for it: that person's turn may be far off. */
  #find(videoId: string): YouTubeVideo | Promise<YouTubeVideo> | undefined {
    return this.#videos.get(videoId) ?? this.#running.get(videoId);
  }

  /** Each person has one turn at a time, so that many requests of a few hold up nobody else. */
  #enqueue(videoId: string, userId: string): Promise<YouTubeVideo> {
    if (this.#asked.of(userId) >= MAX_PER_PERSON) throw youTubeFailure('busy');
    const close = this.#asked.open(userId);
    const find = async () => this.#find(videoId) ?? this.#run(videoId);
    return this.#queues.run(userId, () => this.#runs.run(find, userId)).finally(close);
  }

  #run(videoId: string): Promise<YouTubeVideo> {
    const video = this.#ask(videoId).finally(() => this.#running.delete(videoId));
    this.#running.set(videoId, video);
    return video;
  }

  async #ask(videoId: string): Promise<YouTubeVideo> {
    const options = { ...RUN_LIMITS, signal: this.#shutdown.signal };
    const { stdout } = await promisify(execFile)(
      this.#program,
      [...ARGUMENTS, youTubeWatchUrl(videoId)],
      options,
    ).catch((error: NodeJS.ErrnoException) => {
      throw youTubeFailure(error.code === 'ENOENT' ? 'unavailable' : 'resolve_failed');
    });
    const video = readVideo(stdout);
    this.#videos.set(videoId, video);
    return video;
  }
}

function readVideo(output: string): YouTubeVideo {
  const video = readRecord(output);
  if (!video) throw youTubeFailure('resolve_failed');
  // The program lists better formats later, so the last one of each height stays.
  const playable = readList(video.formats).flatMap((format) => readPlayableFormat(format) ?? []);
  const formats = [...new Map(playable.map((format) => [format.height, format])).values()];
  if (formats.length === 0) throw youTubeFailure('no_stream');
  return {
    title: readText(video.title).slice(0, MAX_TITLE_LENGTH),
    artist: readText(video.uploader).slice(0, MAX_TITLE_LENGTH),
    duration: readNumber(video.duration) ?? 0,
    formats: formats.sort((one, other) => other.height - one.height),
  };
}

/** One plain file with picture and sound. A codec that isn't named is unknown, not absent. */
function readPlayableFormat(input: unknown): YouTubeFormat | null {
  const format = readRecord(input) ?? {};
  const url = readText(format.url);
  const isPlainFile = /^https?$/.test(readText(format.protocol)) && /^(?:mp4|webm)$/.test(readText(format.ext));
  if (!url || !isPlainFile || format.vcodec === 'none' || format.acodec === 'none') return null;
  const height = readCount(format.height) || USUAL_HEIGHT;
  const headers = Object.entries(readRecord(format.http_headers) ?? {});
  return {
    id: `${height}p`,
    height,
    url,
    headers: Object.fromEntries(headers.map(([name, value]) => [name.toLowerCase(), readText(value)])),
  };
}
