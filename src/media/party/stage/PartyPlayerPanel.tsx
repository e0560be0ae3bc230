/*
 * Builds the player's part of the room: the stage card, notices about errors, blocked autoplay and
 * a local pause, then the transport with whatever is passed as children. The video itself isn't
 * drawn here. StageCard offers an empty element to dockStage, and for a video it adds only the
 * title beneath. The tab and the presence of a track decide whether the panel is full, mini or
 * hidden; hiding is done by attribute, so the parts stay mounted and keep their state.
 */
import { Music, X } from 'lucide-react';
import { type ReactNode, useCallback } from 'react';
import { OneLine } from '../../../widgets/format/OneLine';
import { Button } from '../../../widgets/kit/Button';
import { classes } from '../../../widgets/kit/classes';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { useMediaPlayerEngine } from '../../engine/useMediaPlayerEngine';
import { Cover, EmptyStage } from '../../ui/Cover';
import { Visualizer } from '../../ui/Visualizer';
import { selectCanControl, selectIsHeld, selectIsHost } from '../partyState';
import { useParty } from '../useParty';
import { partyEngine, watchParty } from '../watchParty';
import css from './PartyPlayerPanel.module.css';
import { PartyTransport } from './PartyTransport';
import { dockStage } from './stageHost';
import type { StageSize } from './stagePlace';

const NO_TRACK_TITLE = 'Очередь пуста — добавьте ссылку или файл';
const NO_ARTIST = 'Видео и музыка синхронизируются для всех участников комнаты';

interface PartyPlayerPanelProps {
  /** The compact arrangement, in which the panel follows the chosen tab. */
  compact?: boolean;
  /** The queue card. */
  children?: ReactNode;
}

export function PartyPlayerPanel({ compact, children }: PartyPlayerPanelProps) {
  const partyId = useParty(({ party }) => party?.id);
  // The wide layout counts as the player tab whatever the store says: a compactTab of 'voice' left
  // over from a narrow window must not hide the player.
  const tab = useParty(({ compactTab }) => (compact ? compactTab : 'player'));
  const hasTrack = useMediaPlayerEngine(partyEngine, (state) => state.currentTrack !== null);
  const fullSize = compact ? 'compact' : 'wide';
  // On the chat tab a track keeps a mini stage above the messages, while an empty queue gives the
  // room to the chat. The voice tab hides the panel either way.
  const isStageShown = tab === 'player' || (tab === 'chat' && hasTrack);

  // The key makes the transport and the queue start afresh when another party is opened. The stage
  // card is outside that element, so its dock isn't replaced.
  return (
    <div
      className={classes(css.panel, compact && css.compact, compact && tab === 'player' && css.split)}
      hidden={!isStageShown}
    >
      <StageCard size={tab === 'chat' ? 'mini' : fullSize} isShown={isStageShown} />
      <PlayerError />
      <AutoplayNotice />
      <PausedHereNotice />
      <div key={partyId} hidden={tab !== 'player'}>
        {compact && <PauseRequestBanner />}
        <PartyTransport compact={compact} />
        {children}
      </div>
    </div>
  );
}

function StageCard({ size, isShown }: { size: StageSize; isShown: boolean }) {
  const track = useMediaPlayerEngine(partyEngine, (state) => state.currentTrack);
  const canAdd = useParty(selectCanControl);
  // React detaches and attaches a ref callback whenever it is a new function. Memoized by size,
  // the dock is registered again only when the size changes, and not on every render.
  const dock = useCallback((element: HTMLElement | null) => dockStage(element, size), [size]);
  // Members without control aren't told to add something, since they can't.
  const emptyTitle = canAdd ? NO_TRACK_TITLE : 'Очередь пуста';
  const title = track ? track.title : emptyTitle;
  const mark = (shown: ReactNode) => <span data-qel-wp-current-title="true">{shown}</span>;
  // An empty artist falls back to the general line as well as a missing one, which is why it is ||
  // and not ??.
  const card = {
    title: mark(title),
    subtitle: track?.artist || NO_ARTIST,
    compact: size !== 'wide',
    className: css.card,
  };
  // The kind and the size pick one of three looks. No track gives the empty stage; music gets a
  // cover, except in mini; a video of any size and mini music get a title line. On the chat tab,
  // music thus shows an icon, title and artist, but a video just its title.
  const isVideo = track?.kind === 'video';

  return (
    <>
      <div ref={dock} className={css.dock} />
      {!track && <EmptyStage {...card} />}
      {track && !isVideo && size !== 'mini' && (
        <Cover {...card}>{isShown && <Visualizer engine={partyEngine} height={64} />}</Cover>
      )}
      {track && (isVideo || size === 'mini') && (
        <div className={classes(css.title, size === 'mini' && css.mini)}>
          {!isVideo && <Icon of={Music} size={16} />}
          <h2 className="qel-one-line">{mark(<OneLine text={title} />)}</h2>
          {(size === 'wide' || !isVideo) && (
            <small dir="auto" className="qel-one-line">
              {isVideo ? track.artist : card.subtitle}
            </small>
          )}
        </div>
      )}
    </>
  );
}

function PlayerError() {
  const error = useMediaPlayerEngine(partyEngine, (state) => state.error);
  if (!error) return null;
  return (
    <p className={css.error} role="alert" data-qel-wp-player-error="true">
      {error}
    </p>
  );
}

function AutoplayNotice() {
  // Browsers let sound start from a press, so the resync has to hang on a button and can't be run
  // from here on its own.
  const isBlocked = useParty((state) => state.autoplayBlocked);
  if (!isBlocked) return null;
  return (
    <div className={css.autoplay} role="status">
      <p>Браузер заблокировал автозапуск со звуком. Нажмите, чтобы синхронизироваться:</p>
      <Button look="primary" size="small" onClick={watchParty.resyncAfterAutoplayBlock}>
        Включить звук
      </Button>
    </div>
  );
}

function PausedHereNotice() {
  // Concerns this member's own pause, so the button calls resumeHere and not the party's play
  // toggle.
  const isHeld = useParty(selectIsHeld);
  if (!isHeld) return null;
  return (
    <div className={css.autoplay} role="status">
      <p>Пауза только у вас, остальные смотрят дальше.</p>
      <Button look="primary" size="small" onClick={watchParty.resumeHere}>
        Продолжить
      </Button>
    </div>
  );
}

function PauseRequestBanner() {
  // The selector hands out the members as they are, and the filter runs after it: filtering inside
  // would give a new array on each call, even with nothing changed. Anyone but the host gets
  // undefined and so no banner.
  const members = useParty((state) => (selectIsHost(state) ? state.party?.members : undefined));
  const requesters = members?.filter(({ pauseRequested }) => pauseRequested) ?? [];
  // The banner names everyone who asks, but one press answers them by the first one's id. With no
  // requests first is undefined, which also serves as the check for an empty list.
  const [first] = requesters;
  if (!first) return null;

  return (
    <div className={css.requests} role="status" data-qel-wp-compact-pause-banner="true">
      <p>
        Запрос паузы: <b dir="auto">{requesters.map((member) => member.displayName || member.username).join(', ')}</b>
      </p>
      <Button size="small" onClick={() => watchParty.fulfillPauseRequest(first.userId)}>
        Поставить на паузу
      </Button>
      <IconButton
        size="small"
        icon={X}
        label="Отклонить"
        title="Отклонить запросы паузы"
        onClick={() => watchParty.dismissPauseRequest()}
      />
    </div>
  );
}
