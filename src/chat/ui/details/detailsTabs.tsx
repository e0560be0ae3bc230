/*
 * Builds the segments for the tabs of a room's details.
 */
import { Bot } from 'lucide-react';
import type { Segment } from '../../../widgets/fields/Segments';
import { EmojiIcon } from '../../../widgets/kit/EmojiIcon';
import type { MediaTabId } from './MediaTab';

/** The parts of a room's details. */
export type DetailsTab = MediaTabId | 'members' | 'bot' | 'settings';

/**
 * Only an undefined count drops the brackets: an empty list still reads "name (0)", unlike one
 * that has no count yet.
 */
export function detailsTab(value: DetailsTab, name: string, count?: number): Segment<DetailsTab> {
  return { value, label: count === undefined ? name : `${name} (${count})` };
}

export const BOT_TAB: Segment<DetailsTab> = {
  value: 'bot',
  label: (
    <span>
      <EmojiIcon text="🤖 " icon={Bot} />
      Бот
    </span>
  ),
};
