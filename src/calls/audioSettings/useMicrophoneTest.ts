/*
 * Binds one microphone test to the component that shows it: its state is passed on, and unmounting
 * stops it.
 */
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { showNotice } from '../../widgets/notices/notices';
import { MicrophoneTest, type MicrophoneTestState } from '../microphone/microphoneTest';

export interface ShownMicrophoneTest extends MicrophoneTestState {
  level: StoreApi<number>;
  onToggle: () => void;
}

/** A test that ends with the screen. */
export function useMicrophoneTest(): ShownMicrophoneTest {
  // Made in the initializer, so that redrawing keeps the same test.
  const [test] = useState(() => new MicrophoneTest());
  const state = useStore(test.store);
  useEffect(() => () => test.stop(), [test]);

  const toggle = async () => {
    if (state.isOn) return test.stop();
    const problem = await test.start();
    // `start` hands a problem back as text, which is also shown as a notice.
    if (problem) showNotice(problem, 'error');
  };
  return { ...state, level: test.level, onToggle: () => void toggle() };
}
