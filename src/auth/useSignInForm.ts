import { type FormEvent, useState } from 'react';
import { useStore } from 'zustand';
import { useLayoutLock } from '../widgets/overlays/useLayoutLock';
import { useSession, useSessionState } from '../widgets/session/SessionProvider';
import { createSignInForm, type SignInRules } from './signInForm';

/** The form of one sign-in screen. It goes with the screen, and what was typed with it. */
export function useSignInForm(rules: SignInRules) {
  const session = useSession();
  const [form] = useState(() => createSignInForm(session, rules));
  const formState = useStore(form.store);
  // Signed in, the form waits for the messenger to take its place.
  const isSignedIn = useSessionState((session) => session.user !== null);
  const state = isSignedIn ? { ...formState, busy: true } : formState;
  const { username, displayName, password } = state;
  // A tablet that is turned would begin with an empty form.
  useLayoutLock(!isSignedIn && username + displayName + password !== '');
  const notice = useSessionState((session) => session.authNotice);
  // A shell that was built without a server has to be told one first.
  const [serverOpen, setServerOpen] = useState(!state.serverAddress);

  return {
    form,
    state,
    /** What went wrong here, or why the last session ended. */
    message: state.error ?? notice,
    submit(event: FormEvent) {
      event.preventDefault();
      void form.submit();
    },
    serverOpen,
    setServerOpen,
  };
}
