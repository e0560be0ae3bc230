/*
 * Shows the reactions bar, the picker and the quick row in the gallery. Bar keeps the reactions in
 * local state and sends both a pressed pill and a picked emoji through toggled, so the two ways
 * agree. Since toggled returns a new array, the bar notices the change and a risen count bursts.
 */
import { SmilePlus } from 'lucide-react';
import { useState } from 'react';
import type { Reaction } from '../../../../protocol/records';
import { Bubble } from '../../gallery/Bubble';
import { showStates } from '../../gallery/states';
import { IconButton } from '../../kit/IconButton';
import { MessageReactionsBar } from './MessageReactionsBar';
import { QuickReactions } from './QuickReactions';
import { ReactionPickerPopover } from './ReactionPickerPopover';
import { EXTENDED_REACTION_EMOJIS } from './reactionEmojis';

const some = [
  { emoji: '👍', count: 3, userIds: ['me', 'anna', 'boris'] },
  { emoji: '🔥', count: 1, userIds: ['anna'] },
];
/**
 * Enough pills to fill several lines, with counts of one and two digits: 1, 8, 15 and so on up to
 * 92. Every third one, from the first, is the user's own.
 */
const many = EXTENDED_REACTION_EMOJIS.slice(0, 14).map((emoji, index) => ({
  emoji,
  count: 7 * index + 1,
  userIds: index % 3 ? [] : ['me'],
}));

/**
 * The count carries the number of people, while the new user list tells only whether "me" is among
 * them. From 👍 with 3 including me it makes 2 and an empty list, from 🔥 with 1 it makes 2 and
 * ["me"]. An emoji not found in the list starts from 0 and is added at the end.
 */
function toggled(reactions: Reaction[], emoji: string): Reaction[] {
  const { count = 0, userIds = [] } = reactions.find((reaction) => reaction.emoji === emoji) ?? {};
  const isMine = userIds.includes('me');
  const changed = { emoji, count: count + (isMine ? -1 : 1), userIds: isMine ? [] : ['me'] };
  if (count === 0) return [...reactions, changed];
  return reactions.map((reaction) => (reaction.emoji === emoji ? changed : reaction));
}

/**
 * The picker stands outside the bubble but inside the positioned wrapper, which it is placed
 * against. The button for more emojis toggles it, so a second press closes it.
 */
function Bar({ initial, isOwn = false }: { initial: Reaction[]; isOwn?: boolean }) {
  const [reactions, setReactions] = useState(initial);
  const [isPicking, setPicking] = useState(false);
  const toggle = (emoji: string) => setReactions(toggled(reactions, emoji));
  return (
    <div style={{ position: 'relative' }}>
      <Bubble isOwn={isOwn}>
        Собрала список: две палатки, горелка, котелок
        <MessageReactionsBar
          messageId="1"
          reactions={reactions}
          currentUserId="me"
          isOwnMessage={isOwn}
          onToggleReaction={toggle}
          onOpenMorePicker={() => setPicking(!isPicking)}
        />
      </Bubble>
      <ReactionPickerPopover
        open={isPicking}
        align={isOwn ? 'right' : 'left'}
        activeEmojis={reactions.filter(({ userIds }) => userIds.includes('me')).map(({ emoji }) => emoji)}
        onSelect={toggle}
        onClose={() => setPicking(false)}
      />
    </div>
  );
}

/**
 * Open from the start, to be seen without a press. The attribute on the button keeps the light
 * dismissal from competing with its own toggle.
 */
function Picker() {
  const [isOpen, setOpen] = useState(true);
  return (
    <div style={{ position: 'relative', width: 'max-content', marginTop: 64 }}>
      <IconButton
        icon={SmilePlus}
        label="Поставить реакцию"
        data-qel-react-btn="true"
        onClick={() => setOpen(!isOpen)}
      />
      <ReactionPickerPopover
        open={isOpen}
        activeEmojis={['👍']}
        onSelect={() => undefined}
        onClose={() => setOpen(false)}
      />
    </div>
  );
}

export default showStates('Реакции', {
  'Под сообщением': () => <Bar initial={some} />,
  'Под своим': () => <Bar initial={some} isOwn />,
  Много: () => <Bar initial={many} />,
  Выбор: Picker,
  'В листе действий': () => <QuickReactions activeEmojis={['👍']} onSelect={() => undefined} />,
});
