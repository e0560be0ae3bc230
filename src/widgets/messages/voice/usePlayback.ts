import { useLayoutEffect, useState } from 'react';
import { useStore } from 'zustand';
import { Playback, type PlaybackOptions, type PlaybackState } from './playback';

/** A playback for this component: its `attach` is the `ref` of the element that sounds. */
export function usePlayback(options: PlaybackOptions): [Playback, PlaybackState] {
  const [playback] = useState(() => new Playback());
  useLayoutEffect(() => playback.configure(options));
  return [playback, useStore(playback.store)];
}
