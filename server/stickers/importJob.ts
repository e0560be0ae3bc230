/*
 * Carries out a sticker import that goes on after the request which started it. Creating a job
 * starts it at once: it takes the stickers one after another, downloads each through BotApi,
 * determines its kind and stores it in a pack, opening a further pack when the last is full.
 * Progress is written into one record, changed in place, so whoever holds it sees the current
 * counts. Cancelling works through an abort signal shared with BotApi.
 */
import { randomUUID } from 'node:crypto';
import { MAX_SHOWN_PIXELS } from '../../protocol/limits';
import type { StickerImportJob } from '../../protocol/stickers';
import type { Server } from '../base/context';
import { Refusal } from '../base/refusal';
import { type Bot, BotApi, Outage, PATIENCE, type RemoteSticker } from './botApi';
import { isPackFull, LIMITS } from './packRecords';
import { createPack } from './packs';
import { findStickerKind } from './stickerKinds';
import { addSticker, MAX_EMOJI_LENGTH } from './stickers';

/** One failed download costs a sticker. This many in a row mean that the service is gone. */
const MAX_OUTAGES_IN_A_ROW = 3;

export interface ImportOrder {
  ownerId: string;
  /** Chosen by the client, which asks again with it when the answer was lost. */
  attemptId: string;
  title: string;
  isPublic: boolean;
  stickers: RemoteSticker[];
}

/** Downloads one pack in the background. However it ends, the stickers that have arrived stay. */
export class ImportJob {
  readonly record: StickerImportJob;
  readonly ownerId: string;
  readonly attemptId: string;
  endedAt: number | null = null;
  readonly #server: Server;
  readonly #isPublic: boolean;
  readonly #cancellation = new AbortController();
  readonly #ended: Promise<void>;
  #outagesInARow = 0;

  constructor(server: Server, bot: Bot, { ownerId, attemptId, title, isPublic, stickers }: ImportOrder) {
    this.#server = server;
    this.#isPublic = isPublic;
    this.ownerId = ownerId;
    this.attemptId = attemptId;
    this.record = {
      id: randomUUID(),
      status: 'running',
      current: 0,
      total: stickers.length,
      imported: 0,
      skipped: 0,
      title: shorten(title, LIMITS.maxTitleLength),
      packIds: [],
      error: '',
    };
    // Must stay last in the constructor: #run works synchronously up to its first await and
    // already needs the record and the server. With an empty list it even ends here, with the
    // status 'error'.
    this.#ended = this.#run(new BotApi(bot, PATIENCE.background, this.#cancellation.signal), stickers);
  }

  /** Resolves once the counts are final. A job that has ended keeps its status. */
  cancel(): Promise<void> {
    // The signal is looked at only by BotApi, so a sticker already being stored is finished first.
    // If it was the last one, the job ends as 'done'.
    this.#cancellation.abort();
    return this.#ended;
  }

  async #run(api: BotApi, stickers: RemoteSticker[]): Promise<void> {
    const { record } = this;
    try {
      for (const sticker of stickers) {
        const isImported = await this.#import(api, sticker);
        // Exactly one of the two counters grows along with current, so imported + skipped equals
        // current between stickers. A sticker whose import throws is counted nowhere.
        record[isImported ? 'imported' : 'skipped'] += 1;
        record.current += 1;
      }
      // Thrown inside the try so that it takes the same way as other failures: three stickers, all
      // skipped, give 'error' and not 'done'.
      if (record.imported === 0) throw new Refusal(502, 'Не удалось загрузить ни одного стикера');
      record.status = 'done';
    } catch (error) {
      // Asks the signal, not the error: an aborted request throws something that is no Refusal,
      // and #fail would log it as a fault of the server.
      if (this.#cancellation.signal.aborted) record.status = 'cancelled';
      else this.#fail(error);
    }
    // Set last, so a job with an end time already has its final status.
    this.endedAt = this.#server.now();
  }

  #fail(error: unknown): void {
    // Refusals carry a text meant for the user. Anything else goes to the log, and the user gets a
    // general message.
    if (!(error instanceof Refusal)) console.error('sticker import:', error);
    this.record.status = 'error';
    this.record.error = error instanceof Refusal ? error.message : 'Не удалось сохранить стикеры на сервере';
  }

  async #import(api: BotApi, sticker: RemoteSticker): Promise<boolean> {
    const bytes = await this.#download(api, sticker);
    const kind = bytes && (await findStickerKind(bytes));
    if (!kind || kind.pixels > MAX_SHOWN_PIXELS) return false;
    const emoji = shorten(sticker.emoji, MAX_EMOJI_LENGTH);
    // The pack is passed as a function, so it is chosen, and if need be created, only when
    // addSticker asks for it.
    const { packId } = await addSticker(this.#server, { bytes, kind, emoji }, () => this.#packWithRoom());
    if (!this.record.packIds.includes(packId)) this.record.packIds.push(packId);
    return true;
  }

  async #download(api: BotApi, sticker: RemoteSticker): Promise<Buffer | null> {
    try {
      const bytes = await api.download(sticker, LIMITS.maxStickerBytes);
      // A null counts as success here too: a missing or oversized file doesn't mean that the
      // service is down.
      this.#outagesInARow = 0;
      return bytes;
    } catch (error) {
      this.#outagesInARow += 1;
      // Outages one and two cost a sticker each, the third in a row ends the job. Other errors,
      // such as a rejected token or too long a throttling, end it at once, since the next sticker
      // would fare no better.
      if (error instanceof Outage && this.#outagesInARow < MAX_OUTAGES_IN_A_ROW) return null;
      throw error;
    }
  }

  #packWithRoom(): string {
    const { title, packIds } = this.record;
    const last = packIds.at(-1);
    if (last && !isPackFull(this.#server, last)) return last;
    // The second pack gets ' (2)', and the title is cut 4 characters shorter to make room, so the
    // number survives even with the longest title.
    const suffix = last ? ` (${packIds.length + 1})` : '';
    const name = shorten(title, LIMITS.maxTitleLength - suffix.length) + suffix;
    return createPack(this.#server, this.ownerId, name, this.#isPublic);
  }
}

/** A text from outside, fit for the database: without NUL, and never cut in the middle of a character. */
function shorten(text: string, longest: number): string {
  // The cut counts UTF-16 units and may halve an emoji, so the cleaning has to come after it. With
  // the u flag the pattern matches only unpaired halves: 'ab😀' cut to 3 becomes 'ab', while whole
  // emoji stay.
  return text
    .slice(0, longest)
    .replace(/[\0\p{Surrogate}]/gu, '')
    .trim();
}
