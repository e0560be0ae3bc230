import { ChevronLeft, ChevronRight, Plus, Sticker } from 'lucide-react';
import { useEffect, useRef, useState, type WheelEvent } from 'react';
import type { StickerPack } from '../../../protocol/stickers';
import { excerpt } from '../../core/tools/excerpt';
import { OneLine } from '../../widgets/format/OneLine';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { walkButtons } from '../../widgets/kit/walkButtons';
import { PackSticker } from '../element/PackSticker';
import css from './PackStrip.module.css';

const END_TOLERANCE_PX = 4;
const ARROW_STEP_PX = 140;
const ADD_PACK = 'Добавить или импортировать стикерпак';

interface PackStripProps {
  packs: StickerPack[];
  activeId: string;
  onChoose: (packId: string) => void;
  onAdd?: () => void;
}

export function PackStrip({ packs, activeId, onChoose, onAdd }: PackStripProps) {
  const strip = useRef<HTMLDivElement>(null);
  const [hasLeft, setHasLeft] = useState(false);
  const [hasRight, setHasRight] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another number of packs changes the content's width
  useEffect(() => {
    const element = strip.current;
    if (!element) return undefined;
    const measure = () => {
      setHasLeft(element.scrollLeft > END_TOLERANCE_PX);
      setHasRight(element.scrollLeft + element.clientWidth < element.scrollWidth - END_TOLERANCE_PX);
    };
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    element.addEventListener('scroll', measure);
    return () => {
      sizes.disconnect();
      element.removeEventListener('scroll', measure);
    };
  }, [packs.length]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the active tab is found in the page
  useEffect(() => {
    const element = strip.current;
    const tab = element?.querySelector<HTMLElement>('[data-active=true]');
    // `scrollIntoView` would also move the chat around the picker.
    if (element && tab) element.scrollTo({ left: tab.offsetLeft - (element.clientWidth - tab.offsetWidth) / 2 });
  }, [activeId]);

  const scrollSideways = ({ currentTarget, deltaX, deltaY }: WheelEvent) => {
    if (Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollBy({ left: deltaY, behavior: 'instant' });
  };
  const arrow = (left: number) => ({
    look: 'raised' as const,
    size: 'small' as const,
    onClick: () => strip.current?.scrollBy({ left }),
  });

  return (
    <div className={css.row}>
      {hasLeft && (
        <IconButton
          {...arrow(-ARROW_STEP_PX)}
          icon={ChevronLeft}
          label="Листать паки влево"
          className={css.left}
          data-qel-pack-scroll-left="true"
        />
      )}
      <div
        ref={strip}
        role="toolbar"
        aria-label="Стикерпаки"
        className={classes(css.strip, hasLeft && css.fadesLeft, hasRight && css.fadesRight)}
        data-qel-sticker-pack-strip="true"
        onWheel={scrollSideways}
        onKeyDown={(event) => walkButtons(event, 1)}
      >
        {packs.map((pack) => (
          <StickerPackTab key={pack.id} pack={pack} isActive={pack.id === activeId} onChoose={onChoose} />
        ))}
        {onAdd && (
          <button type="button" className={css.tab} title={ADD_PACK} aria-label={ADD_PACK} onClick={onAdd}>
            <span className={css.icon}>
              <Icon of={Plus} />
            </span>
            Пак
          </button>
        )}
      </div>
      {hasRight && (
        <IconButton
          {...arrow(ARROW_STEP_PX)}
          icon={ChevronRight}
          label="Листать паки вправо"
          className={css.right}
          data-qel-pack-scroll-right="true"
        />
      )}
    </div>
  );
}

interface StickerPackTabProps extends Pick<PackStripProps, 'onChoose'> {
  pack: StickerPack;
  isActive: boolean;
}

function StickerPackTab({ pack: { id, name, stickers }, isActive, onChoose }: StickerPackTabProps) {
  const [first] = stickers;
  const title = excerpt(name);
  return (
    <button
      type="button"
      title={title}
      aria-label={title}
      aria-pressed={isActive}
      tabIndex={isActive ? 0 : -1}
      className={css.tab}
      data-qel-sticker-pack-tab={id}
      data-active={isActive}
      onClick={() => onChoose(id)}
    >
      <span className={css.icon}>
        {first ? <PackSticker sticker={first} alt={title} autoPlay={isActive} playOnHover /> : <Icon of={Sticker} />}
      </span>
      <OneLine text={name} />
    </button>
  );
}
