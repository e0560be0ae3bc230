import { useEffect, useRef, useSyncExternalStore } from 'react';
import css from './Columns.module.css';
import { useFrame, useNavigation } from './frame';
import { ChatPane } from './pane/ChatPane';
import { Sidebar } from './sidebar/Sidebar';

const bothFit = matchMedia('(min-width: 1024px)');

function watchWidth(listener: () => void): () => void {
  bothFit.addEventListener('change', listener);
  return () => bothFit.removeEventListener('change', listener);
}

/** Sidebar and chat pane: side by side, or one at a time. The hidden one stays mounted and keeps its scroll position. */
export function Columns() {
  const isWide = useSyncExternalStore(watchWidth, () => bothFit.matches);
  const paneOpen = useNavigation((state) => state.paneOpen);
  const sidebar = useFocusOnReturn(paneOpen);

  return (
    <div className={isWide ? css.both : css.single}>
      <div ref={sidebar} className={css.sidebar} inert={!isWide && paneOpen}>
        <Sidebar />
      </div>
      <div className={css.pane} inert={!isWide && !paneOpen}>
        <ChatPane isAlone={!isWide} isShown={isWide || paneOpen} />
      </div>
    </div>
  );
}

/** The focus would vanish with a closed pane. It returns to the room's row, or to the sidebar if the row is gone. */
function useFocusOnReturn(paneOpen: boolean) {
  const { navigation } = useFrame();
  const sidebar = useRef<HTMLDivElement>(null);
  const wasOpen = useRef(paneOpen);

  useEffect(() => {
    const hasClosed = wasOpen.current && !paneOpen;
    wasOpen.current = paneOpen;
    const focused = document.activeElement;
    if (!hasClosed || (focused !== document.body && !focused?.closest('[inert]'))) return;
    const row = `[data-qel-room-row="${CSS.escape(navigation.getState().openRoomId ?? '')}"]`;
    const find = (selector: string) => sidebar.current?.querySelector<HTMLElement>(selector);
    (find(`${row}:is(button, [tabindex]), ${row} button`) ?? find('input'))?.focus({ preventScroll: true });
  }, [paneOpen, navigation]);

  return sidebar;
}
