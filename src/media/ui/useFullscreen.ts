import { useEffect, useEffectEvent, useState } from 'react';
import { enterVideoFullscreen, exitVideoFullscreen, syncFullscreenOrientation } from '../../core/native/fullscreen';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';

export interface Fullscreen {
  isOn: boolean;
  /** Leaves full screen, or enters it with this frame. */
  toggle(frame: HTMLElement | null): void;
}

/** Older Safari knows only the prefixed names. */
const CHANGE_EVENTS = ['fullscreenchange', 'webkitfullscreenchange'];
const isFullscreen = () => Boolean(document.fullscreenElement ?? Reflect.get(document, 'webkitFullscreenElement'));

/** Follows the page's full screen, and turns a phone for a picture that is wider than tall. */
export function useFullscreen(engine: MediaPlayerEngine): Fullscreen {
  const [isOn, setIsOn] = useState(isFullscreen);

  const isLandscape = () => {
    const { videoWidth, videoHeight, currentTrack } = engine.getState();
    return videoWidth >= videoHeight || Boolean(currentTrack?.embedUrl);
  };
  const follow = useEffectEvent(() => {
    setIsOn(isFullscreen());
    syncFullscreenOrientation(isFullscreen(), isLandscape());
  });

  useEffect(() => {
    const listening = new AbortController();
    for (const type of CHANGE_EVENTS) document.addEventListener(type, () => follow(), { signal: listening.signal });
    return () => {
      listening.abort();
      syncFullscreenOrientation(false);
    };
  }, []);

  return {
    isOn,
    toggle(frame) {
      if (isFullscreen()) void exitVideoFullscreen();
      else void enterVideoFullscreen(frame ?? engine.getMediaElement(), isLandscape());
    },
  };
}
