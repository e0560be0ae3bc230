/*
 * Holds the state of a form that asks for a new password twice. A submit checks the entries, then
 * runs the caller's `change`; a complaint from either step lands in the same `error`.
 */
import { useState } from 'react';
import { validateNewPassword } from '../../core/crypto/secrets';
import { describeError } from '../../core/failure';

/** A new password typed twice. `change` does the rest and says what went wrong by failing. */
export function usePasswordForm(change: (password: string) => Promise<void>, failure: string) {
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  const [error, setError] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);

  const submit = async (mistake: string | null = null) => {
    if (isBusy) return;
    // A mistake the caller has already found goes first; with `null` the two entries are checked
    // here.
    const found = mistake ?? validateNewPassword(password, repeated);
    setError(found);
    if (found) return;
    setBusy(true);
    try {
      await change(password);
    } catch (refusal) {
      setError(describeError(refusal, failure));
    }
    // Reached after a refusal too, because the catch doesn't throw it again.
    setBusy(false);
  };
  return { password, setPassword, repeated, setRepeated, error, isBusy, submit };
}
