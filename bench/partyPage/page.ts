/*
 * Puts a session and a watch party behind one global `member` object, which the benchmark drives
 * and reads from outside. A timer keeps noting where the party's video stands, and each seek is
 * measured against that note to count jumps. A second video plays the same film and is paused
 * after a plain acknowledgement, for comparison.
 */
import { browserSession as session } from '../../src/core/session/assembly/browserSession';
import { loadConnections } from '../../src/core/session/browserEnvironment';
import type { EventChannel } from '../../src/core/session/environment';
import { partyEngine, watchParty } from '../../src/media/party/watchParty';

const video = partyEngine.getMediaElement();
/** Comparable between the pages of one machine. */
const now = () => performance.timeOrigin + performance.now();
const next = (target: EventTarget, type: string) =>
  new Promise<number>((resolve) => target.addEventListener(type, () => resolve(now()), { once: true }));

const bare = document.createElement('video');
let bareChannel: Promise<EventChannel> | undefined;

/** Once, and the film is the party's. */
function connectBare(url: string): Promise<EventChannel> {
  // The promise itself is kept, so later calls share one connection. The party's film must be
  // loaded before the first call, since its address is read only then.
  bareChannel ??= new Promise((resolve) => {
    bare.src = video.currentSrc;
    const channel = session.environment.connect(url);
    channel.on('connect', () => resolve(channel));
  });
  return bareChannel;
}

/** A member of a party without screens. */
const member = {
  session,
  watchParty,
  video,
  jumps: 0,
  largestJump: 0,
  pausedAt: Promise.resolve(0),
  expectPause() {
    member.pausedAt = next(video, 'pause');
  },
  toggle() {
    const pressedAt = now();
    watchParty.togglePlayPause();
    return pressedAt;
  },
  /** Where this player stood at that moment, had it always run as it does now. */
  positionAt: (moment: number) => video.currentTime + ((moment - now()) / 1000) * video.playbackRate,
  async measureBare(url: string) {
    const channel = await connectBare(url);
    await bare.play();
    // Makes sure that the film really runs before the clock starts.
    await next(bare, 'timeupdate');
    const started = now();
    await channel.emitWithAck('wp:playback:action', { action: 'pause', currentTime: bare.currentTime });
    bare.pause();
    return (await next(bare, 'pause')) - started;
  },
};
export type Member = typeof member;

let [lastPosition, lastLook] = [0, 0];
setInterval(() => {
  // During a seek currentTime already shows the target, so the old note has to stay.
  if (!video.seeking) [lastPosition, lastLook] = [video.currentTime, now()];
}, 20);
video.addEventListener('seeking', () => {
  // Where the film would be without the seek. Noted at 10.00 s, 20 ms ago, at speed 1.5, it would
  // stand at 10.03; a seek to 10.50 is a jump of 0.47.
  const position = lastPosition + ((now() - lastLook) / 1000) * video.playbackRate;
  member.jumps += 1;
  member.largestJump = Math.max(member.largestJump, Math.abs(video.currentTime - position));
});
Object.assign(window, { member });
await loadConnections();
await session.start();
