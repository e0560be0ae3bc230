/*
 * Draws the packs as a row of tabs that scrolls sideways, with an arrow at each end that has more
 * to show. One measuring function, run on scrolling and resizing, decides both about the arrows
 * and about which tabs get their picture and name. Another effect centres the active tab whenever
 * the choice changes. Tabs that were reached once stay drawn, so the set of their places only
 * grows.
 */
import { ChevronLeft, ChevronRight, Plus, Sticker } from 'lucide-react';
import { memo, useEffect, useRef, useState, type WheelEvent } from 'react';
import type { StickerPack } from '../../../protocol/stickers';
import { excerpt } from '../../core/tools/excerpt';
import { OneLine } from '../../widgets/format/OneLine';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { walkButtons } from '../../widgets/kit/walkButtons';
import { PackSticker } from '../element/PackSticker';
import css from './PackStrip.module.css';

/**
 * An end counts as reached this close to it, since scroll positions can be fractions of a pixel.
 */
const END_TOLERANCE_PX = 4;
const ARROW_STEP_PX = 140;
const ADD_PACK = 'Добавить или импортировать стикерпак';

interface PackStripProps {
  packs: StickerPack[];
  activeId: string;
  onChoose: (packId: string) => void;
  /**
   * Without it the strip has no tab for adding a pack.
   */
  onAdd?: () => void;
}

export function PackStrip({ packs, activeId, onChoose, onAdd }: PackStripProps) {
  const strip = useRef<HTMLDivElement>(null);
  const [hasLeft, setHasLeft] = useState(false);
  const [hasRight, setHasRight] = useState(false);
  /** Places of the tabs that the scrolling has come near: only they are drawn. */
  const [reached, setReached] = useState<ReadonlySet<number>>(new Set());
  // A ref, not a state: changing it must not draw the strip again.
  const hasOpened = useRef(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another number of packs changes the content's width
  useEffect(() => {
    const element = strip.current;
    if (!element) return undefined;
    const measure = () => {
      setHasLeft(element.scrollLeft > END_TOLERANCE_PX);
      // With a content of 1000 px in a strip of 300, the right arrow shows while scrollLeft is
      // below 696.
      setHasRight(element.scrollLeft + element.clientWidth < element.scrollWidth - END_TOLERANCE_PX);
      setReached((before) => addReached(before, element));
    };
    // An observer also reports once after `observe`, which gives the first measurement without any
    // scrolling. That report comes after the effect below has jumped to the active tab, so the
    // tabs at the start are not drawn for nothing.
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
    // Without an active tab `hasOpened` stays false, and the jump is left for the first tab that
    // is found.
    if (!element || !tab) return;
    // `scrollIntoView` would also move the chat around the picker.
    const left = tab.offsetLeft - (element.clientWidth - tab.offsetWidth) / 2;
    // The strip opens at its tab: gliding there would draw all others on the way.
    element.scrollTo({ left, behavior: hasOpened.current ? 'auto' : 'instant' });
    hasOpened.current = true;
  }, [activeId]);

  const scrollSideways = ({ currentTarget, deltaX, deltaY }: WheelEvent) => {
    // Turns an ordinary mouse wheel into sideways scrolling. A mostly horizontal movement, as from
    // a touchpad, is left to the browser.
    if (Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollBy({ left: deltaY, behavior: 'instant' });
  };
  const arrow = (left: number) => ({
    look: 'raised' as const,
    size: 'small' as const,
    // The strip is looked up at the click, because the ref is still empty during the first
    // drawing.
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
        {packs.map((pack, index) => (
          <StickerPackTab
            key={pack.id}
            pack={pack}
            isActive={pack.id === activeId}
            isReached={reached.has(index)}
            onChoose={onChoose}
          />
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

/** With half a width of the strip on both sides. */
function addReached(before: ReadonlySet<number>, strip: HTMLElement): ReadonlySet<number> {
  // An average, in which the tab for adding counts too. The places are therefore estimates, and
  // the half width on each side makes up for tabs of uneven width.
  const tabWidth = strip.scrollWidth / strip.childElementCount;
  // For tabs of 60 px in a strip of 300 scrolled to 1200, `first` is floor(1050 / 60) = 17 and
  // `last` is ceil(1650 / 60) = 28, so places 17 to 27 are near.
  const first = Math.max(0, Math.floor((strip.scrollLeft - strip.clientWidth / 2) / tabWidth));
  // It may lie beyond the last tab, which does no harm: places are only looked up for packs that
  // exist.
  const last = Math.ceil((strip.scrollLeft + strip.clientWidth * 1.5) / tabWidth);
  const near = Array.from({ length: last - first }, (_, index) => first + index);
  // The same set is returned when nothing is new, so that React need not draw the strip again at
  // each scroll event.
  return near.every((index) => before.has(index)) ? before : new Set([...before, ...near]);
}

interface StickerPackTabProps extends Pick<PackStripProps, 'onChoose'> {
  pack: StickerPack;
  isActive: boolean;
  /**
   * A boolean instead of the whole set: when scrolling extends the set, `memo` lets only the tabs
   * whose own answer changed draw again.
   */
  isReached: boolean;
}

/** Without its picture and name until the scrolling comes near: each picture costs requests, and many names time. */
const StickerPackTab = memo(function StickerPackTab({ pack, isActive, isReached, onChoose }: StickerPackTabProps) {
  const { id, name, stickers } = pack;
  // Undefined for an empty pack, which then shows a plain icon.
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
      {(isActive || isReached) && (
        <>
          <span className={css.icon}>
            {first ? (
              <PackSticker sticker={first} alt={title} autoPlay={isActive} playOnHover />
            ) : (
              <Icon of={Sticker} />
            )}
          </span>
          <OneLine text={name} />
        </>
      )}
    </button>
  );
});
