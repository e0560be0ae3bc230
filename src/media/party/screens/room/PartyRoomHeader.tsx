/*
 * Draws the room's header in two arrangements, one with every action in a row and one that moves
 * the lesser ones into a menu. Both read the party and the host flag from the store and draw
 * nothing without a party. The control mode toggle and the closing of the room are offered to the
 * host alone. Leaving and toggling go straight to watchParty, inviting goes up through onInvite,
 * and closing just sets the pending confirmation, so that the room's dialog asks first.
 */
import { ArrowLeft, CircleX, EllipsisVertical, Lock, LockOpen, LogOut, Shield, UserPlus } from 'lucide-react';
import { useState } from 'react';
import { OneLine } from '../../../../widgets/format/OneLine';
import { Button } from '../../../../widgets/kit/Button';
import { classes } from '../../../../widgets/kit/classes';
import { Icon } from '../../../../widgets/kit/Icon';
import { IconButton } from '../../../../widgets/kit/IconButton';
import { useDismissal } from '../../../../widgets/overlays/useDismissal';
import { GhostButton } from '../../../ui/GhostButton';
import { selectIsHost } from '../../partyState';
import { useParty } from '../../useParty';
import { watchParty } from '../../watchParty';
import marks from '../marks.module.css';
import css from './PartyRoomHeader.module.css';

/**
 * Keyed by the party's controlMode. Text and icon name the mode in force, not the one that a press
 * would bring: at 'host_only' the toggle reads «Только хост», and pressing it leaves that mode.
 */
const MODES = {
  all: { text: 'Режим: Для всех', icon: LockOpen, className: undefined },
  host_only: { text: 'Режим: Только хост', icon: Shield, className: css.restricted },
};

/**
 * Closes nothing by itself: 'close' has to be a key of CONFIRMATIONS in PartyRoom, whose dialog
 * does the rest.
 */
const askToClose = () => watchParty.setView({ confirmation: 'close' });

export function WideHeader({ onInvite }: { onInvite: () => void }) {
  const party = useParty((state) => state.party);
  const isHost = useParty(selectIsHost);
  if (!party) return null;
  // Read after the check for a party, since there is no mode without one. The hooks stay above
  // that return, because React needs the same hooks on every render. Guests see the mode by the
  // lock mark, as the toggle that uses this entry is the host's.
  const mode = MODES[party.controlMode];

  return (
    <header className={css.header}>
      <IconButton icon={ArrowLeft} label="Покинуть комнату" onClick={watchParty.leaveParty} />
      <div className={css.title}>
        <h1>
          <OneLine text={party.name} />
          {party.controlMode === 'host_only' && (
            <span className={marks.warning}>
              <Icon of={Lock} size={12} />
              Только хост
            </span>
          )}
        </h1>
        <p>
          Участников: {party.members.length} • В голосе: {party.voiceParticipants.length}
        </p>
      </div>
      {isHost && (
        <GhostButton
          className={mode.className}
          title="Переключить режим управления воспроизведением"
          data-qel-wp-host-mode-toggle="true"
          onClick={watchParty.toggleControlMode}
        >
          <Icon of={mode.icon} size={16} />
          {mode.text}
        </GhostButton>
      )}
      <Button size="small" icon={UserPlus} data-qel-wp-invite-toggle="true" onClick={onInvite}>
        Пригласить
      </Button>
      {isHost && (
        <GhostButton danger data-qel-wp-close-room="true" onClick={askToClose}>
          Закрыть
        </GhostButton>
      )}
    </header>
  );
}

/**
 * The arrow's meaning depends on onBackToChat. When it is given, the arrow just calls it and the
 * member stays in the party, so leaving is found in the menu; when it is absent, the arrow itself
 * leaves. The label is chosen by the same prop and has to change along with the handler.
 */
export function CompactHeader({ onBackToChat, onInvite }: { onBackToChat?: () => void; onInvite: () => void }) {
  const party = useParty((state) => state.party);
  const isHost = useParty(selectIsHost);
  const [isMenuOpen, setMenuOpen] = useState(false);
  // Lets the menu be closed from outside its own buttons while it is open. Like the other hooks it
  // must come before the return for a missing party.
  useDismissal(isMenuOpen, () => setMenuOpen(false));
  if (!party) return null;
  const mode = MODES[party.controlMode];

  // Makes a click handler: closeMenuAnd(onInvite) runs nothing during render, and on a click it
  // closes the menu and then calls onInvite. The action gets no arguments, so the click event
  // doesn't reach it. The invite button stands outside the menu but goes through here too, or the
  // menu could stay open over the panel.
  const closeMenuAnd = (act: () => unknown) => () => {
    setMenuOpen(false);
    act();
  };

  return (
    <header className={classes(css.header, css.compact)}>
      <IconButton
        icon={ArrowLeft}
        label={onBackToChat ? 'Назад к приложениям' : 'Покинуть комнату'}
        data-qel-wp-compact-back="true"
        onClick={onBackToChat ?? watchParty.leaveParty}
      />
      <h1 className={css.title}>
        <OneLine text={party.name} />
        {party.controlMode === 'host_only' && (
          <span role="img" aria-label={mode.text} className={css.lock}>
            <Icon of={Lock} size={16} />
          </span>
        )}
        <small>• {party.members.length}</small>
      </h1>
      <Button
        size="small"
        icon={UserPlus}
        className={css.invite}
        data-qel-wp-invite-toggle="true"
        onClick={closeMenuAnd(onInvite)}
      >
        Пригласить
      </Button>
      <IconButton
        icon={EllipsisVertical}
        label="Управление комнатой"
        look={isMenuOpen ? 'raised' : 'bare'}
        aria-expanded={isMenuOpen}
        data-qel-wp-header-more-btn="true"
        onClick={() => setMenuOpen(!isMenuOpen)}
      />
      {isMenuOpen && (
        <div className={css.menu}>
          {isHost && (
            <button
              type="button"
              className={mode.className}
              data-qel-wp-host-mode-toggle="true"
              onClick={closeMenuAnd(watchParty.toggleControlMode)}
            >
              <Icon of={mode.icon} size={20} />
              {mode.text}
            </button>
          )}
          <button type="button" onClick={closeMenuAnd(watchParty.leaveParty)}>
            <Icon of={LogOut} size={20} />
            Выйти из комнаты
          </button>
          {isHost && (
            <button
              type="button"
              className={css.close}
              data-qel-wp-close-room="true"
              onClick={closeMenuAnd(askToClose)}
            >
              <Icon of={CircleX} size={20} />
              Закрыть комнату
            </button>
          )}
        </div>
      )}
    </header>
  );
}
