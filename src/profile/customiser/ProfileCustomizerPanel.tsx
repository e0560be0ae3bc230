/*
 * Joins the customiser's tabs, error line and footer around drafts owned by the caller. The tabs
 * receive one set of props, in which `setStyleField` turns a change of one field into an update of
 * the whole style. The gallery's board and panorama cut live here as well, so they outlast their
 * tab. While the caller locks the panel or a panorama is being cut, editing and the footer are
 * disabled, but the tabs can still be switched.
 */
import { Frame, Image, LayoutGrid, Palette, RotateCcw, Save, Type } from 'lucide-react';
import { useImperativeHandle, useRef, useState } from 'react';
import { type Segment, Segments } from '../../widgets/fields/Segments';
import { Button } from '../../widgets/kit/Button';
import { classes } from '../../widgets/kit/classes';
import { IconButton } from '../../widgets/kit/IconButton';
import { DEFAULT_PROFILE_STYLE } from '../style/profileStyle';
import { BackgroundTab, INITIAL_BACKGROUND_VIEW } from './BackgroundTab';
import { BannerTab } from './BannerTab';
import { ErrorBanner } from './controls/ErrorBanner';
import type { CustomizerTab, ProfileCustomizerPanelProps, TabProps } from './customiserProps';
import { FrameTab } from './FrameTab';
import { withoutGaps } from './gallery/boardLayout';
import { GalleryTab } from './gallery/GalleryTab';
import { usePanoramaCut } from './gallery/usePanoramaCut';
import { useSlotBoard } from './gallery/useSlotBoard';
import css from './ProfileCustomizerPanel.module.css';
import { StatusTab } from './StatusTab';

/**
 * The order is the order on screen. `satisfies` checks the values against `CustomizerTab`, but
 * doesn't notice a tab missing from the list; each value also needs its branch in the tab panel
 * below.
 */
const TABS = [
  { value: 'status', label: 'Основное', icon: Type },
  { value: 'bg', label: 'Фон', icon: Palette },
  { value: 'frame', label: 'Рамка', icon: Frame },
  { value: 'banner', label: 'Шапка 16:9', icon: Image },
  { value: 'gallery', label: 'Фото', icon: LayoutGrid },
] as const satisfies readonly Segment<CustomizerTab>[];

/** Edits the drafts that its caller holds, and never calls the server. */
export function ProfileCustomizerPanel(props: ProfileCustomizerPanelProps) {
  // `initialTab` is read on the first render. Later changes of it have no effect; a caller moves
  // the panel through `handle`.
  const { initialTab = 'status', saving, compact, onChangeStyle } = props;
  // What must survive a switch of tabs lives here.
  const [tab, setTab] = useState(initialTab);
  const [backgroundView, setBackgroundView] = useState(INITIAL_BACKGROUND_VIEW);
  const section = useRef<HTMLElement>(null);
  const board = useSlotBoard(props);
  // Takes the board, so it must come after `useSlotBoard`.
  const panorama = usePanoramaCut(board, props);

  // A finished panorama replaces the drafts: an edit or a save made meanwhile would be lost.
  const locked = props.locked || panorama.slicing;
  // A cut can fail while its section is out of sight.
  const error = props.error || (tab !== 'gallery' && board.panoramaError);

  // `locked` stands after the spread so that it replaces the caller's value, which knows nothing
  // of a running cut.
  const tabProps: TabProps = {
    ...props,
    locked,
    // Passes an updater instead of a ready style, so a change builds on the newest draft and not
    // on the one from this render.
    setStyleField: (field, value) => onChangeStyle((style) => ({ ...style, [field]: value })),
  };

  // Clicks and the imperative handle share this function, so both leave the board with no choice
  // and its decoration closed before the caller hears of the change.
  const switchTab = (next: CustomizerTab) => {
    setTab(next);
    board.clearChoice();
    board.setDecorationOpen(false);
    props.onTabChange?.(next);
  };
  const revealTabs = () => section.current?.querySelector('[role=tablist]')?.scrollIntoView({ block: 'center' });
  // No dependency list is given, so the handle is renewed on each render and `switchTab` sees
  // current props.
  useImperativeHandle(props.handle, () => ({ switchTab, revealTabs }));

  // Changes drafts alone: nothing is kept until `onSave`. The display name and username aren't
  // reset. The slots aren't replaced by a default; the present ones pass through `withoutGaps`.
  const reset = () => {
    onChangeStyle(DEFAULT_PROFILE_STYLE);
    props.onChangeStatusText('');
    props.onChangeSlots(withoutGaps(board.slots));
    // The choice was made on the slots as they stood before the reset.
    board.clearChoice();
  };

  return (
    <section
      ref={section}
      className={classes(css.panel, compact ? css.compact : css.wide, props.className)}
      aria-busy={locked}
    >
      <Segments
        kind="tabs"
        fit="free"
        label="Разделы оформления"
        className={css.tabs}
        segments={TABS}
        value={tab}
        onChange={switchTab}
      />
      {error && <ErrorBanner text={error} className={css.error} onRetry={props.error ? props.onRetry : undefined} />}
      <div key={tab} role="tabpanel" aria-label={TABS.find(({ value }) => value === tab)?.label} className={css.body}>
        <fieldset disabled={locked} className={css.groups}>
          {tab === 'status' && <StatusTab {...tabProps} />}
          {tab === 'bg' && <BackgroundTab {...tabProps} view={backgroundView} onChangeView={setBackgroundView} />}
          {tab === 'frame' && <FrameTab {...tabProps} />}
          {tab === 'banner' && <BannerTab {...tabProps} />}
          {tab === 'gallery' && <GalleryTab {...tabProps} board={board} panorama={panorama} />}
        </fieldset>
      </div>
      <footer className={css.footer}>
        <IconButton icon={RotateCcw} label="Сбросить оформление" disabled={locked} onClick={reset} />
        <Button look="plain" className={css.cancel} disabled={locked} onClick={() => props.onCancel()}>
          Отмена
        </Button>
        <Button look="primary" icon={Save} busy={saving} disabled={locked} onClick={() => props.onSave()}>
          {saving ? 'Сохранение...' : 'Сохранить оформление'}
        </Button>
      </footer>
    </section>
  );
}
