import { useState } from 'react';

export type DevActivation = ReturnType<typeof useDevActivation>;

/** What was typed into the sheet for the developer's code. Call it above the sheet, so that a refused code survives closing. */
export function useDevActivation() {
  const [code, setCode] = useState('');
  const [error, setError] = useState('');
  const reset = () => {
    setCode('');
    setError('');
  };
  return { code, setCode, error, setError, reset };
}
