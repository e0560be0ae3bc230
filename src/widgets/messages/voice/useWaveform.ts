import { useEffect, useState } from 'react';
import { BoundedCache } from '../../../core/tools/boundedCache';
import { MAX_SECONDS, measureVoice, type Waveform } from './measureVoice';
import { getDeterministicBars } from './waveform';

/** Recorders need at most 12 KB for a second. */
const MAX_BYTES = 8 * 1024 * 1024;

/** By address. Who asks while a note is being measured gets the same answer. */
const measured = new BoundedCache<string, Promise<Waveform | null>>({ maxEntries: 200, isFirstInFirstOut: true });

/** A note that is to be drawn. */
interface DrawnNote {
  url: string;
  /** In seconds, as far as it is known. */
  length: number;
  /** Decides about the bars until the note's own are known. */
  seed: string;
}

/**
 * The note's own bars once somebody listens to it. Until then, and for long notes, always the same ones, with a
 * duration of 0.
 */
export function useWaveform({ url, length, seed }: DrawnNote, isWanted: boolean): Waveform {
  const [own, setOwn] = useState<{ url: string; waveform: Waveform } | null>(null);

  useEffect(() => {
    if (length > MAX_SECONDS || (!isWanted && !measured.has(url))) return;
    let isOpen = true;
    void extractWaveformFromBlobUrl(url).then((waveform) => {
      if (isOpen && waveform) setOwn({ url, waveform });
    });
    return () => {
      isOpen = false;
    };
  }, [url, length, isWanted]);

  return own?.url === url ? own.waveform : { bars: getDeterministicBars(seed), duration: 0 };
}

function extractWaveformFromBlobUrl(url: string): Promise<Waveform | null> {
  if (!url.startsWith('blob:')) return Promise.resolve(null);
  const known = measured.get(url);
  if (known) return known;

  const measuring = measure(url).catch(() => {
    measured.delete(url);
    return null;
  });
  measured.set(url, measuring);
  return measuring;
}

async function measure(url: string): Promise<Waveform | null> {
  const file = await (await fetch(url)).blob();
  return file.size > MAX_BYTES ? null : measureVoice(new Uint8Array(await file.arrayBuffer()));
}
