import { useEffect, useState } from 'react';

const SHOWN_MS = 2000;

/** A flag for "Скопировано" and the like: it turns itself off two seconds after it was last raised. */
export function useBriefFlag(): [isRaised: boolean, raise: () => void] {
  const [raises, setRaises] = useState(0);
  useEffect(() => {
    if (raises === 0) return undefined;
    const timer = setTimeout(() => setRaises(0), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [raises]);
  return [raises > 0, () => setRaises((count) => count + 1)];
}
