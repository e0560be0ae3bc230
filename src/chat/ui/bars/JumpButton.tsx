/*
 * Shows a floating button while `follow` says the reader is away from the end, with the number of
 * unseen messages on it. A click only asks `follow` to scroll; the button goes when the store's
 * `isAway` turns false.
 */
import { ArrowDown } from 'lucide-react';
import { useStore } from 'zustand';
import { haptic } from '../../../core/native/haptic';
import { type NounForms, pluralForm } from '../../../widgets/format/plural';
import { Count } from '../../../widgets/kit/Count';
import { Icon } from '../../../widgets/kit/Icon';
import type { Follow } from '../../list/scrollFollow';
import css from './JumpButton.module.css';

const LABEL = 'Прокрутить вниз';
/**
 * Forms for 1, 2 and 5: the last two are the same for this word.
 */
const NEW: NounForms = ['новое', 'новых', 'новых'];

/** Scrolls to the newest message, and counts those that arrived meanwhile. Floats above its positioned parent. */
export function JumpButton({ follow, tooltip = LABEL }: { follow: Follow; tooltip?: string }) {
  const { isAway, unseen } = useStore(follow.store);
  if (!isAway) return null;

  const jump = () => {
    haptic();
    follow.scrollToBottom();
  };
  return (
    <button type="button" className={css.button} aria-label={LABEL} title={tooltip} onClick={jump}>
      <Icon of={ArrowDown} size={20} />
      <Count value={unseen} label={pluralForm(unseen, NEW)} />
    </button>
  );
}
