/*
 * Joins the tab strip and the content of one pack, and owns the choice between the packs. Tabs and
 * swipes both end in `choose`, which shows a pack and remembers it, while a pack picked
 * automatically is not stored here. The content is keyed by the pack's id, so each change of pack
 * starts it afresh, with its scroll position and filled cells reset. News of changed stickers
 * makes the list load again, and the shown pack survives that as long as it is still listed.
 */
import { Sparkles, Sticker as StickerIcon } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Sticker } from '../../../protocol/stickers';
import { Button } from '../../widgets/kit/Button';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { Spinner } from '../../widgets/kit/Spinner';
import { useSession } from '../../widgets/session/SessionProvider';
import { stickersOf } from '../client/stickersOf';
import { usePackList } from '../client/usePackList';
import { PackContent } from './PackContent';
import { PackStrip } from './PackStrip';
import css from './StickerPickerGrid.module.css';

interface StickerPickerGridProps {
  /** The caller sends it, and closes the picker. */
  onSelectSticker: (sticker: Sticker) => void;
  /** Opens the sticker studio. Without it nothing leads there. */
  onOpenAppsTab?: () => void;
}

/** The user's packs as tabs, and the stickers of one of them. It fills its parent. */
export function StickerPickerGrid({ onSelectSticker, onOpenAppsTab }: StickerPickerGridProps) {
  const stickers = stickersOf(useSession());
  const { packs, isLoading } = usePackList(stickers);
  const [activeId, setActiveId] = useState<string | null>(null);
  const pack = packs.find(({ id }) => id === activeId);
  const initialId = pack ? activeId : stickers.pickInitialPackId(packs);
  // Set during rendering, so React repeats the render before it draws the children. The comparison
  // ends this: once both ids agree, nothing is set.
  if (initialId !== activeId) setActiveId(initialId);

  // A failed reload is ignored here, and the subscription's return value serves as the cleanup.
  useEffect(
    () => stickers.onStickersUpdated(() => void stickers.fetchStickerPacks(true).catch(() => undefined)),
    [stickers],
  );
  useEffect(() => pack && stickers.prefetchStickerPackBlobs(pack), [stickers, pack]);

  const choose = (packId: string) => {
    setActiveId(packId);
    stickers.writeStoredPackId(packId);
  };

  if (isLoading) {
    return (
      <div role="status" className={classes(css.picker, css.notice)}>
        <Spinner />
        Загрузка стикеров...
      </div>
    );
  }
  // Packs without a single sticker count as having none. A failed load ends here too, with an
  // empty list.
  if (!pack || packs.every((listed) => listed.stickers.length === 0)) {
    return (
      <div className={classes(css.picker, css.notice)}>
        <Icon of={StickerIcon} size={36} className={css.sign} />
        <h3>Стикеров пока нет</h3>
        <p>Импортируйте готовые стикерпаки из Telegram или создайте свой из фото, GIF, WebM и TGS</p>
        {onOpenAppsTab && (
          <Button look="primary" icon={Sparkles} onClick={onOpenAppsTab}>
            Открыть Студию стикеров
          </Button>
        )}
      </div>
    );
  }

  const turn = (step: number) => {
    // Adding the length keeps the number from going below zero: of 3 packs, one step back from the
    // first is (0 - 1 + 3) % 3 = 2, the last.
    const next = packs[(packs.indexOf(pack) + step + packs.length) % packs.length];
    // A single pack leads back to itself, and then nothing is chosen or stored.
    if (next && next !== pack) choose(next.id);
  };
  return (
    <div className={css.picker}>
      <PackStrip packs={packs} activeId={pack.id} onChoose={choose} onAdd={onOpenAppsTab} />
      <PackContent key={pack.id} pack={pack} onSelect={onSelectSticker} onSwipe={turn} onAdd={onOpenAppsTab} />
    </div>
  );
}
