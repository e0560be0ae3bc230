import { useEffect, useState } from 'react';
import { BoundedCache } from '../../../core/tools/boundedCache';
import { getDeterministicBars, measureBars } from './waveform';

interface Waveform {
  bars: number[];
  /** In seconds; 0 while the sound isn't decoded. */
  duration: number;
}

/** Enough for the outline of a voice, at a sixth of the memory. */
const SAMPLE_RATE = 8000;

/** Decoding takes 200 KB of memory for each second. A sender may name any length, so the file's size counts too. */
const MAX_SECONDS = 5 * 60;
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

/** The note's own bars once somebody listens to it. Until then, and for long notes, always the same ones. */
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
  const bytes = await (await fetch(url)).arrayBuffer();
  if (bytes.byteLength > MAX_BYTES) return null;
  const sound = await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(bytes);
  return { bars: measureBars(sound.getChannelData(0)), duration: sound.duration };
}
