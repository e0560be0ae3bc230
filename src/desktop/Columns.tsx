import { useEffect, useRef } from 'react';
import { useMediaQuery } from '../widgets/kit/useMediaQuery';
import css from './Columns.module.css';
import { useFrame, useNavigation } from './frame';
import { ChatPane } from './pane/ChatPane';
import { Sidebar } from './sidebar/Sidebar';

/** Whether the window has room for the sidebar and the pane side by side. */
export function useIsWide(): boolean {
  return useMediaQuery('(min-width: 1024px)');
}

/** Sidebar and chat pane: side by side, or one at a time. The hidden one stays mounted and keeps its scroll position. */
export function Columns() {
  const isWide = useIsWide();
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
