/** Phrases are recognised side by side, but each person's are heard in the order in which they came. */
export class PhraseOrder {
  /** By speaker. */
  readonly #latest = new Map<string, Promise<void>>();

  /** Fails like the recognition. */
  async hear(speakerId: string, recognised: Promise<string>, hear: (text: string) => void): Promise<void> {
    const ready = Promise.allSettled([this.#latest.get(speakerId), recognised]);
    const heard = ready.then(async () => hear(await recognised));
    this.#latest.set(speakerId, heard);
    try {
      await heard;
    } finally {
      if (this.#latest.get(speakerId) === heard) this.#latest.delete(speakerId);
    }
  }
}
