/*
 * Shows the avatar frames grouped by tier, each drawn around the user's own avatar, and writes the
 * choice to the draft as `frameId`.
 */
import { FramedAvatar } from '../../widgets/avatar/FramedAvatar';
import { AVATAR_FRAMES, type FrameTier } from '../../widgets/avatar/frames';
import { readPicturePath } from '../style/picturePath';
import { ChoiceGroup } from './controls/Choices';
import type { TabProps } from './customiserProps';
import css from './FrameTab.module.css';

/**
 * The groups appear in this order. `satisfies` makes a tier without a label a compile error;
 * otherwise its frames would silently appear in no group.
 */
const TIERS = {
  simple: 'Простые рамки',
  stylish: 'Стильные и анимированные',
  complex: 'Сложные фигурные (SVG)',
} satisfies Record<FrameTier, string>;

/**
 * The groups share one value, so choosing a frame in one releases the button pressed in another.
 */
export function FrameTab({ user, draftStyle, setStyleField }: TabProps) {
  return Object.entries(TIERS).map(([tier, label]) => (
    <ChoiceGroup
      key={tier}
      label={label}
      className={css.frames}
      rows={AVATAR_FRAMES.filter((frame) => frame.tier === tier)}
      value={draftStyle.frameId}
      onChoose={(id) => setStyleField('frameId', id)}
    >
      {(frame) => (
        <>
          <span className={css.avatar} aria-hidden="true">
            <FramedAvatar url={readPicturePath(user.avatarUrl)} name={user.displayName} size={46} frameId={frame.id} />
          </span>
          <span className={css.name}>{frame.name}</span>
        </>
      )}
    </ChoiceGroup>
  ));
}
