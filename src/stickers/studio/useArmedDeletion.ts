import { useEffect, useState } from 'react';
import { useBackHandler } from '../../widgets/overlays/useBackHandler';
import { useStudio } from './studio';

const ARMED_MS = 4000;

export type ArmedDeletion = ReturnType<typeof useArmedDeletion>;

/** Deleting in two presses, for one list: the first arms an item for a while, and disarms any other. */
export function useArmedDeletion() {
  const { compact } = useStudio();
  const [armedId, setArmedId] = useState<string | null>(null);
  const disarm = () => setArmedId(null);

  useBackHandler(compact && armedId !== null, disarm);
  useEffect(() => {
    if (armedId === null) return undefined;
    const timer = setTimeout(() => setArmedId(null), ARMED_MS);
    return () => clearTimeout(timer);
  }, [armedId]);

  const press = (id: string, remove: () => void) => {
    setArmedId(id === armedId ? null : id);
    if (id === armedId) remove();
  };

  return { armedId, press, disarm };
}
