import { writeFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { createTestPhrase } from '../../src/bots/voice/testing/testPhrase';
import { createTestVoice, PHRASE_SECONDS } from '../../src/calls/noise/testing/testVoice';

const RATE = 48_000;

/** Somebody who never pauses, as a sound file: the browser's own beep doesn't survive the noise suppression. */
export function writeVoice(path: string): void {
  writeSound(path, createTestVoice(PHRASE_SECONDS, RATE));
}

/** A pause and a phrase. The fake microphone repeats its file, so the pause also ends each phrase for a listening bot. */
export function writePhraseWithPause(path: string, pauseSeconds = 3): void {
  const phrase = createTestPhrase();
  const sound = new Float32Array(Math.round(pauseSeconds * RATE) + phrase.length);
  sound.set(phrase, sound.length - phrase.length);
  writeSound(path, sound);
}

function writeSound(path: string, voice: Float32Array): void {
  const file = Buffer.alloc(44 + 2 * voice.length);
  file.write('RIFF');
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20); // whole numbers
  file.writeUInt16LE(1, 22); // one channel
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(2 * RATE, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(file.length - 44, 40);
  voice.forEach((sample, index) => {
    file.writeInt16LE(Math.round(Math.max(-1, Math.min(1, sample)) * 0x7fff), 44 + 2 * index);
  });
  writeFileSync(path, file);
}

interface Watch {
  tracks: MediaStreamTrack[];
  connections: RTCPeerConnection[];
  /** From now on there is no microphone to open. */
  isMicrophoneGone: boolean;
}
declare const watch: Watch;

/** Now, and again whenever the page loads. */
async function prepare(page: Page, change: () => void): Promise<void> {
  await page.addInitScript(change);
  await page.evaluate(change);
}

/** Keeps an eye on what the page opens. */
export function watchDevices(page: Page): Promise<void> {
  return prepare(page, () => {
    const watch: Watch = { tracks: [], connections: [], isMicrophoneGone: false };
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (constraints) => {
      if (watch.isMicrophoneGone) throw new DOMException('No microphone', 'NotFoundError');
      const stream = await open(constraints);
      watch.tracks.push(...stream.getTracks());
      return stream;
    };
    const Connection = RTCPeerConnection;
    Object.assign(window, {
      watch,
      RTCPeerConnection: class extends Connection {
        constructor(configuration?: RTCConfiguration) {
          // Pages on one machine find each other without asking a server outside.
          super({ ...configuration, iceServers: [] });
          watch.connections.push(this);
        }
      },
    });
  });
}

/** Small cameras and screens: without a graphics card, full ones starve the page on a busy machine. */
export function shrinkVideo(page: Page): Promise<void> {
  return prepare(page, () => {
    const { mediaDevices } = navigator;
    const video = { width: { max: 320 }, height: { max: 180 }, frameRate: { max: 10 } };
    for (const method of ['getUserMedia', 'getDisplayMedia'] as const) {
      const open = mediaDevices[method].bind(mediaDevices);
      mediaDevices[method] = (wanted?: MediaStreamConstraints) => open(wanted?.video ? { ...wanted, video } : wanted);
    }
  });
}

export function removeMicrophone(page: Page, isGone = true): Promise<void> {
  return page.evaluate((isMicrophoneGone) => void Object.assign(watch, { isMicrophoneGone }), isGone);
}

/** Devices and connections that are still open, and players that could still sound. */
export function countOpen(page: Page): Promise<number> {
  return page.evaluate(() => {
    const tracks = watch.tracks.filter(({ readyState }) => readyState === 'live');
    const connections = watch.connections.filter(({ connectionState }) => connectionState !== 'closed');
    return tracks.length + connections.length + document.querySelectorAll('audio').length;
  });
}

/** The microphone that is open now. */
export function nameMicrophone(page: Page): Promise<string | undefined> {
  return page.evaluate(
    () => watch.tracks.find(({ kind, readyState }) => kind === 'audio' && readyState === 'live')?.label,
  );
}

const AUDIBLE = 0.003;

/**
 * How loud everybody is who comes out of the page's loudspeaker, and what reaches the page: over the length of a
 * phrase, or until everybody was this loud.
 */
function listen(page: Page, enough: number): Promise<{ heard: number[]; arriving: number[] }> {
  return page.evaluate(
    async ([duration, enough]) => {
      const context = new AudioContext();
      const measure = (stream: MediaStream, volume = 1) => {
        const meter = new AnalyserNode(context, { fftSize: 2048 });
        context.createMediaStreamSource(stream).connect(meter);
        return { meter, volume, loudest: 0 };
      };
      const heard = [...document.querySelectorAll('audio')]
        .filter(({ muted, paused }) => !muted && !paused)
        .flatMap(({ srcObject, volume }) => (srcObject instanceof MediaStream ? [measure(srcObject, volume)] : []));
      const arriving = watch.connections
        .flatMap((connection) => (connection.connectionState === 'connected' ? connection.getReceivers() : []))
        .flatMap(({ track }) => (track.kind === 'audio' ? [measure(new MediaStream([track]))] : []));

      const samples = new Float32Array(2048);
      const end = performance.now() + duration;
      while (performance.now() < end && heard.some(({ loudest }) => loudest <= enough)) {
        await new Promise((resolve) => setTimeout(resolve, 20));
        for (const sound of [...heard, ...arriving]) {
          sound.meter.getFloatTimeDomainData(samples);
          const power = samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length;
          sound.loudest = Math.max(sound.loudest, sound.volume * Math.sqrt(power));
        }
      }
      await context.close();
      return { heard: heard.map(({ loudest }) => loudest), arriving: arriving.map(({ loudest }) => loudest) };
    },
    [PHRASE_SECONDS * 1000, enough] as const,
  );
}

/** How many people are heard. */
export async function countVoices(page: Page): Promise<number> {
  return (await listen(page, AUDIBLE)).heard.filter((loudness) => loudness > AUDIBLE).length;
}

/** How much louder or quieter than they speak people are heard. */
export async function measureGain(page: Page): Promise<number> {
  const { heard, arriving } = await listen(page, 1);
  return Math.max(...heard, 0) / Math.max(...arriving);
}

/** How loud a recording is in each of its parts. */
export function readLoudness(page: Page, file: Buffer, parts: number): Promise<number[]> {
  return page.evaluate(
    async ([text, count]) => {
      const bytes = Uint8Array.from(atob(text), (char) => char.charCodeAt(0));
      const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(bytes.buffer);
      const samples = sound.getChannelData(0);
      const length = Math.floor(samples.length / count);
      return Array.from({ length: count }, (_, part) => {
        const piece = samples.subarray(part * length, (part + 1) * length);
        return Math.sqrt(piece.reduce((sum, sample) => sum + sample ** 2, 0) / length);
      });
    },
    [file.toString('base64'), parts] as const,
  );
}
