import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useLayoutLock } from '../../../widgets/overlays/useLayoutLock';
import { returnFocus } from '../../../widgets/panels/focusTrap';
import { useParty } from '../useParty';
import { watchParty } from '../watchParty';
import { PartyLobby } from './lobby/PartyLobby';
import { PartyRoom } from './room/PartyRoom';
import css from './WatchPartyApp.module.css';

const MIN_WIDE_WIDTH = 760;

interface WatchPartyAppProps {
  /** Forces the compact arrangement. Without it the view's own width decides. */
  compact?: boolean;
  onBackToChat?: () => void;
}

export default function WatchPartyApp({ compact = false, onBackToChat }: WatchPartyAppProps) {
  const root = useRef<HTMLDivElement>(null);
  const partyId = useParty(({ party }) => party?.id);
  /** What is inside asks the store for the arrangement, so it waits for the first answer. */
  const [isMeasured, setMeasured] = useState(false);
  // On a phone the title bar above the lobby already leads back.
  const backFromLobby = compact ? undefined : onBackToChat;
  // A tablet is turned to see the film larger, not to leave it.
  useLayoutLock(partyId !== undefined);

  useLayoutEffect(() => {
    const view = root.current;
    if (!view) return;
    const measure = () => watchParty.setView({ isCompactLayout: compact || view.clientWidth < MIN_WIDE_WIDTH });
    const observer = new ResizeObserver(measure);
    observer.observe(view);
    measure();
    setMeasured(true);
    return () => observer.disconnect();
  }, [compact]);

  // The pressed button goes with its screen, and would take the keyboard's place with it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each change between lobby and room
  useEffect(() => returnFocus(root.current), [partyId]);

  return (
    <div ref={root} tabIndex={-1} className={css.app}>
      {isMeasured && partyId && <PartyRoom key={partyId} onBackToChat={onBackToChat} />}
      {isMeasured && !partyId && <PartyLobby onBackToChat={backFromLobby} />}
    </div>
  );
}
