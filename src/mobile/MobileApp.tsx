/*
 * Builds the root of the compact layout: one frame, shared through its provider by the sign-in
 * gate and what the gate shows. The session and the shell feed the frame, and the back button and
 * Escape both end in goBack.
 */
import { useCallback, useEffect, useState } from 'react';
import { AuthScreen } from '../auth/AuthScreen';
import { callStore } from '../calls/session/callState';
import { nativeConfirmOtaReady } from '../core/native/appUpdates';
import { onBackButton } from '../core/native/backButton';
import { lazyComponent } from '../widgets/kit/lazyComponent';
import { compactToast, Toast } from '../widgets/notices/Toast';
import { invokeTopBackHandler } from '../widgets/overlays/backHandlers';
import { useEscapeHandler } from '../widgets/overlays/useEscapeHandler';
import { useSession } from '../widgets/session/SessionProvider';
import { SignInGate } from '../widgets/session/SignInGate';
import { createFrame, type FrameCalls, FrameProvider } from './frame';
import { useShell } from './useShell';

export const compactMessenger = lazyComponent(async () => (await import('./Messenger')).Messenger);

/** They come with the messenger: the sign-in form does without. */
const calls: FrameCalls = {
  store: callStore,
  // The store is imported directly, so the call's state can be read at once, while the voice code
  // is fetched when load is called.
  load: async () => (await import('../calls/session/voice')).voice,
};

/** The compact layout. */
export function MobileApp() {
  const session = useSession();
  // The initializer runs on mount alone, so the frame and its navigation state outlive later
  // renders.
  const [frame] = useState(() => createFrame(session, calls));

  useEffect(() => frame.follow(), [frame]);
  useShell(frame);
  // An overlay's handler gets the first chance; the frame goes back only if none took the press.
  // Without a user the result is false and navigation stays as it is.
  const goBack = useCallback(
    () => invokeTopBackHandler() || (session.store.getState().user !== null && frame.go({ kind: 'back' })),
    [session, frame],
  );
  useEffect(() => onBackButton(goBack), [goBack]);
  useEscapeHandler(true, goBack);
  // Without this confirmation the shell treats a new version as broken and rolls it back.
  useEffect(() => void nativeConfirmOtaReady(), []);

  return (
    <FrameProvider frame={frame}>
      <SignInGate messenger={compactMessenger} form={<AuthScreen />} />
      <Toast policy={compactToast} />
    </FrameProvider>
  );
}
