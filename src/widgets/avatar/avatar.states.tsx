import { Hash } from 'lucide-react';
import type { ReactNode } from 'react';
import { showStates } from '../gallery/states';
import { Icon } from '../kit/Icon';
import { SessionProvider } from '../session/SessionProvider';
import { standInSession } from '../testing/standInSession';
import { FramedAvatar } from './FramedAvatar';
import { AVATAR_FRAMES, type FrameTier } from './frames';

const session = standInSession();
/**
 * A data address needs no server. The drawing must be encoded, because a bare # in its colours
 * would start the fragment and cut it off.
 */
const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><path fill="#8fb8d8" d="M0 0h64v40H0z"/><path fill="#2d5d7c" d="M0 40h64v24H0z"/><path fill="#f4e3c8" d="M31 10v26H15zM34 16v20h14z"/><path fill="#b2543d" d="M12 39h40l-6 8H18z"/></svg>',
)}`;

/**
 * Avatars with a picture read the session to resolve its address, so they can't be rendered
 * outside a provider.
 */
function Row({ children }: { children: ReactNode }) {
  return (
    <SessionProvider session={session}>
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: 24, padding: 16 }}>{children}</div>
    </SessionProvider>
  );
}

/** Large with a picture, small without one. */
function Tier({ tier }: { tier: FrameTier }) {
  // 72 and 40 lie on either side of the compact limit of 56, so each frame shows its normal and
  // its compact form.
  return (
    <Row>
      {AVATAR_FRAMES.filter((frame) => frame.tier === tier).map(({ id, name }) => (
        <figure key={id} style={{ width: 144, margin: 0, font: 'var(--qel-type-small)' }}>
          <div style={{ display: 'flex', alignItems: 'center', gap: 24, height: 112 }}>
            <FramedAvatar frameId={id} size={72} url={picture} />
            <FramedAvatar frameId={id} size={40} name="Марина" />
          </div>
          <figcaption>{name}</figcaption>
        </figure>
      ))}
    </Row>
  );
}

export default showStates('Аватар', {
  Состояния: () => (
    <Row>
      <FramedAvatar name="Марина Ветрова" online />
      <FramedAvatar name="🦊 Лиса" glow />
      <FramedAvatar url={picture} name="Ладога" speaking />
      <FramedAvatar icon={<Icon of={Hash} />} />
      <FramedAvatar frameId="pixel-retro" name="Я" speaking online />
      <FramedAvatar frameId="hex-crystal" url={picture} speaking />
      <FramedAvatar name="Марина" title="Открыть профиль" onClick={() => undefined} />
      <FramedAvatar name="" size={20} online />
    </Row>
  ),
  // Tiers are filtered from the list of frames, so a new frame of this tier turns up without a
  // change here.
  Простые: () => <Tier tier="simple" />,
  Стильные: () => <Tier tier="stylish" />,
  Сложные: () => <Tier tier="complex" />,
});
