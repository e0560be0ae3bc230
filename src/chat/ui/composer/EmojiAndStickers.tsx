/*
 * Shows either the emoji grid or the stickers, under a pair of tabs. The chosen tab belongs to the
 * parent, which hands it in and learns of changes through `onTabChange`. The sticker grid and the
 * sticker client are imported dynamically, so their code is loaded only when the tab is opened or
 * `usePreloadStickerPacks` has run. A chosen sticker closes the picker first and is then built and
 * sent through `transfers`.
 */
import { type ComponentType, useEffect } from 'react';
import type { Sticker } from '../../../../protocol/stickers';
import type { Session } from '../../../core/session/session';
import { Segments } from '../../../widgets/fields/Segments';
import { classes } from '../../../widgets/kit/classes';
import { lazyComponent, useLazyComponent } from '../../../widgets/kit/lazyComponent';
import { Spinner } from '../../../widgets/kit/Spinner';
import { useSession } from '../../../widgets/session/SessionProvider';
import type { Transfers } from '../../writing/transfers';
import css from './EmojiAndStickers.module.css';

export type PickerTab = 'emoji' | 'stickers';

const TABS = [
  { value: 'emoji', label: 'Смайлики' },
  { value: 'stickers', label: 'Стикеры' },
] as const;

const stickerPicker = lazyComponent(
  async () => (await import('../../../stickers/picker/StickerPickerGrid')).StickerPickerGrid,
);
/**
 * A module that has loaded once is reused by later imports, so calling this for the preload and
 * again for each sticker doesn't load the code twice.
 */
const loadStickers = async (session: Session) =>
  (await import('../../../stickers/client/stickersOf')).stickersOf(session);

interface EmojiAndStickersProps {
  /** From `useEmojiGrid`. */
  EmojiGrid: ComponentType<{ compact?: boolean; onSelectEmoji: (emoji: string) => void }>;
  compact?: boolean;
  transfers: Transfers;
  tab: PickerTab;
  onTabChange: (tab: PickerTab) => void;
  onSelectEmoji: (emoji: string) => void;
  onOpenStudio: () => void;
  /** A sticker is on its way, or the studio opens. */
  onClose: () => void;
}

/** The two tabs of the composer's picker. Each layout draws its own panel around them. */
export function EmojiAndStickers(props: EmojiAndStickersProps) {
  const { EmojiGrid, compact, transfers, tab, onTabChange, onSelectEmoji, onOpenStudio, onClose } = props;
  const session = useSession();
  // The grid is wanted only while its tab is chosen. The way out handed over here leads back to
  // the emoji tab and leaves the picker itself open.
  const StickerPickerGrid = useLazyComponent(stickerPicker, tab === 'stickers', () => onTabChange('emoji'));

  const sendSticker = (sticker: Sticker) => {
    onClose();
    // Passes a function, not a finished message: the import and the building happen when
    // `transfers` calls it, and a failure of either rejects there, after the picker has already
    // closed.
    transfers.sendSticker(async () => (await loadStickers(session)).buildStickerMessage(sticker));
  };
  // The picker closes before the studio opens.
  const openStudio = () => {
    onClose();
    onOpenStudio();
  };

  return (
    <>
      <Segments
        kind="tabs"
        label="Что вставить"
        segments={TABS}
        value={tab}
        className={css.tabs}
        onChange={onTabChange}
      />
      {tab === 'emoji' ? (
        <EmojiGrid compact={compact} onSelectEmoji={onSelectEmoji} />
      ) : (
        <div className={classes(css.stickers, compact && css.compact)}>
          {StickerPickerGrid ? (
            <StickerPickerGrid onSelectSticker={sendSticker} onOpenAppsTab={openStudio} />
          ) : (
            <Spinner label="Загрузка стикеров..." />
          )}
        </div>
      )}
    </>
  );
}

/** Loads the list of packs ahead of the picker, which tries again by itself after a failure. */
export function usePreloadStickerPacks(): void {
  const session = useSession();
  useEffect(() => {
    // The chain covers both the import and the request for the packs, so neither can end as an
    // unhandled rejection.
    loadStickers(session)
      .then((stickers) => stickers.fetchStickerPacks())
      .catch(() => undefined);
  }, [session]);
}
