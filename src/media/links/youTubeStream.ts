/*
 * Asks the server for a YouTube video's stream and turns its untrusted answer into a typed result.
 * Each field is read with a check and a default, then the main stream and the qualities get signed
 * addresses. Refusals and failures come back as `ok: false` with a code and a text to show.
 */
import { YOUTUBE_ID_RE } from '../../../protocol/media/links';
import { MAX_TITLE_LENGTH } from '../../../protocol/media/titles';
import { readList, readNumber, readRecord, readText, type UntrustedRecord } from '../../../protocol/untrusted';
import { askAboutLink, type MediaAccess } from './mediaAccess';
import type { QualityOption } from './quality';

export interface YouTubeStream {
  ok: true;
  videoId: string;
  title: string;
  artist: string;
  /** 0 when unknown. */
  duration: number;
  streamUrl: string;
  qualities: QualityOption[];
}

export type YouTubeStreamResolution = YouTubeStream | { ok: false; code: string; error: string };

/** The server may take 40 s for one video, and may have to finish another one first. */
const TIME_LIMIT_MS = 90_000;
/**
 * Each quality needs a signed address, so this also limits the signing that one answer can cause.
 */
const MAX_QUALITIES = 12;

/** Finds a stream that plays without YouTube's player. Never throws. */
export async function resolveYouTubeViaServer(idOrLink: string, access: MediaAccess): Promise<YouTubeStreamResolution> {
  const text = idOrLink.trim();
  // A bare video ID goes as `v`; anything else goes as `url`, encoded so that its own query stays
  // in one piece.
  const path = `/api/media/yt-resolve?${YOUTUBE_ID_RE.test(text) ? 'v' : 'url'}=${encodeURIComponent(text)}`;
  try {
    const { ok, status, record, reason } = await askAboutLink(access, path, TIME_LIMIT_MS);
    const answer = record ?? {};
    // The `await` matters: without it, a failure while signing would slip past the catch below and
    // reject the caller's promise.
    if (ok && answer.ok === true && readText(answer.streamUrl)) return await readStream(answer, access);
    return {
      ok: false,
      code: readText(answer.code) || 'resolve_failed',
      error: reason || `Сервер не смог загрузить видео YouTube (код ${status})`,
    };
  } catch {
    return {
      ok: false,
      code: 'network_error',
      error: 'Не удалось связаться с сервером для загрузки видеопотока YouTube.',
    };
  }
}

async function readStream(answer: UntrustedRecord, { signedMedia }: MediaAccess): Promise<YouTubeStream> {
  // An entry without an address of its own falls back to the main stream.
  const sign = (src: unknown) => signedMedia.getSignedMediaUrl(readText(src) || readText(answer.streamUrl));
  const readQuality = async (input: unknown): Promise<QualityOption> => {
    // An entry that isn't an object is kept and filled with defaults, so it still plays the main
    // stream.
    const entry = readRecord(input) ?? {};
    return {
      id: readText(entry.id) || 'auto',
      label: readText(entry.label) || readText(entry.id) || 'Авто',
      height: readNumber(Number(entry.height)) || 360,
      src: await sign(entry.src),
    };
  };
  // Everything is signed at the same time, and one failed signature fails the whole result.
  const [streamUrl, qualities] = await Promise.all([
    sign(answer.streamUrl),
    Promise.all(readList(answer.qualities).slice(0, MAX_QUALITIES).map(readQuality)),
  ]);
  return {
    ok: true,
    videoId: readText(answer.videoId),
    title: readText(answer.title).slice(0, MAX_TITLE_LENGTH),
    artist: readText(answer.artist).slice(0, MAX_TITLE_LENGTH),
    duration: readNumber(Number(answer.duration)) ?? 0,
    streamUrl,
    qualities,
  };
}
