/*
 * Works out what a measured picture size or a chosen quality changes in the player state, and
 * which stream and drawing size follow from it. The functions that change something return a
 * partial state for the caller to merge. `receivePictureSize` ends in `chooseQuality`, so a new
 * size and a new choice lead to the effective size by the same path.
 */
import { buildEmbedUrl } from '../../../protocol/media/links';
import { buildQualityOptions, computeEffectiveDimensions } from '../links/quality';
import { type MediaPlayerState, type MediaTrack, NO_PICTURE, playsInElement, type StateChange } from './playerState';
import { replaceEntry } from './queue';

/** The element has learnt the size of its picture, or that there is none. */
export function receivePictureSize(state: MediaPlayerState, width: number, height: number): StateChange {
  const current = state.currentTrack;
  if (!current || !playsInElement(current)) return {};
  if (width <= 0 || height <= 0) return NO_PICTURE;

  // A track listed as audio may turn out to have a picture. It becomes a video here, and its entry
  // is replaced below only in that case.
  const track: MediaTrack = { ...current, kind: 'video' };
  const availableQualities = buildQualityOptions(track, width, height);
  const picture = { videoWidth: width, videoHeight: height, availableQualities };
  // The earlier choice survives only if the new options still contain it; otherwise it falls back
  // to 'auto'.
  const isOffered = availableQualities.some(({ id }) => id === state.selectedQuality);
  return {
    ...(current.kind === 'audio' && replaceEntry(state, track)),
    ...picture,
    ...chooseQuality({ ...state, ...picture }, isOffered ? state.selectedQuality : 'auto'),
  };
}

export function chooseQuality(state: MediaPlayerState, selectedQuality: string): StateChange {
  const { currentTrack: track, videoWidth, videoHeight, availableQualities } = state;
  // Here the quality is part of the embed's address, so the address is rebuilt from its own `oid`
  // and `id`, and the effective size stays untouched.
  if (track?.embedProvider === 'vk' && track.embedUrl) {
    const query = new URL(track.embedUrl).searchParams;
    const embedUrl = buildEmbedUrl('vk', `${query.get('oid')}_${query.get('id')}`, selectedQuality);
    return { ...replaceEntry(state, { ...track, embedUrl }), selectedQuality };
  }
  const size = computeEffectiveDimensions(videoWidth, videoHeight, selectedQuality, availableQualities);
  return { selectedQuality, effectiveWidth: size.width, effectiveHeight: size.height };
}

/** The stream for the selected quality; most tracks have only one. */
export function currentSource({ currentTrack: track, selectedQuality }: MediaPlayerState): string {
  if (!track || !playsInElement(track)) return '';
  // An id that the track has no stream for falls back to `track.src`.
  const chosen = selectedQuality === 'auto' ? undefined : track.qualities?.find(({ id }) => id === selectedQuality);
  return chosen?.src ?? track.src;
}

/** The source has no stream of the selected quality, so a screen draws the picture into a smaller canvas. */
export function isDownscaled({ currentTrack, effectiveHeight, videoHeight }: MediaPlayerState): boolean {
  // With 720 chosen for a picture 1080 high and no list of streams, this is true. An effective
  // height of 0 gives false.
  return effectiveHeight > 0 && effectiveHeight < videoHeight && !currentTrack?.qualities?.length;
}
