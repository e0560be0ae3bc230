/*
 * Lays out an open party: header, status line, player with the queue, people and chat, plus the
 * dialogs and voice news that belong to no tab. What is shown hangs on view state in the party
 * store: the layout flag, the compact tab, whether the invite panel is open and which confirmation
 * is pending. Children change that state through watchParty.setView, and the room follows on its
 * next render. A dangerous action thus takes two steps: something sets confirmation, and the
 * dialog here runs the action.
 */
import { PARTY_CALL_PREFIX } from '../../../../../protocol/calls';
import { CallNews } from '../../../../calls/screens/CallNews';
import { Segments } from '../../../../widgets/fields/Segments';
import { classes } from '../../../../widgets/kit/classes';
import { ConfirmDialog } from '../../../../widgets/panels/ConfirmDialog';
import { selectPauseRequestCount, selectVoiceList } from '../../partyState';
import { PartyPlayerPanel } from '../../stage/PartyPlayerPanel';
import { useParty } from '../../useParty';
import { watchParty } from '../../watchParty';
import { PartyChat } from '../company/PartyChat';
import { PartyPeople } from '../company/PartyPeople';
import marks from '../marks.module.css';
import { QueueCard } from '../queue/QueueCard';
import { StatusLine } from '../StatusLine';
import { InvitePanel } from './InvitePanel';
import css from './PartyRoom.module.css';
import { CompactHeader, WideHeader } from './PartyRoomHeader';

/**
 * The keys are the values that the confirmation view state can take. The run functions are read
 * off watchParty once, when the module loads, and are later called bare, so they must work without
 * a this.
 */
const CONFIRMATIONS = {
  close: {
    title: 'Закрыть комнату?',
    description: 'Комната будет закрыта для всех участников, а загруженные в неё медиафайлы удалятся с сервера.',
    confirmLabel: 'Закрыть комнату',
    run: watchParty.closeParty,
  },
  clear: {
    title: 'Очистить очередь?',
    description: 'Все треки и ссылки будут удалены из общей очереди воспроизведения.',
    confirmLabel: 'Очистить',
    run: watchParty.clearQueue,
  },
};

/**
 * The wide layout shows people and chat together and ignores the tab. In the compact one the tab
 * picks: 'voice' gives the people, 'chat' the chat, and 'player' leaves the company column out
 * altogether.
 */
export function PartyRoom({ onBackToChat }: { onBackToChat?: () => void }) {
  const compact = useParty((state) => state.isCompactLayout);
  const tab = useParty((state) => state.compactTab);
  const isInviting = useParty((state) => state.isInviting);
  // Serves the header's button and the panel's onClose alike. The success notice is cleared only
  // on the way out, as the status line stands above the backdrop while the panel is open and can
  // still show it there.
  const toggleInviting = () => {
    if (isInviting) watchParty.clearSuccessNotice();
    watchParty.setView({ isInviting: !isInviting });
  };

  return (
    <div className={classes(css.room, compact ? css.compact : css.wide)} data-qel-watch-party-room="true">
      {compact ? (
        <CompactHeader onBackToChat={onBackToChat} onInvite={toggleInviting} />
      ) : (
        <WideHeader onInvite={toggleInviting} />
      )}
      <StatusLine className={classes(css.status, isInviting && css.aboveBackdrop)} />
      {isInviting && <InvitePanel onClose={toggleInviting} />}
      {compact && <Tabs />}
      {/* One tree for both arrangements, so that a change of width doesn't mount the player again. */}
      <div className={css.body}>
        <div className={css.player}>
          <PartyPlayerPanel compact={compact}>
            <QueueCard compact={compact} />
          </PartyPlayerPanel>
        </div>
        {(!compact || tab !== 'player') && (
          <div className={css.company}>
            {(!compact || tab === 'voice') && <PartyPeople compact={compact} />}
            {(!compact || tab === 'chat') && <PartyChat compact={compact} />}
          </div>
        )}
      </div>
      <Confirmation />
      <VoiceNews />
    </div>
  );
}

/**
 * Mounted beside the tabs' content and not in it, so it goes on while the compact layout doesn't
 * show the people.
 */
function VoiceNews() {
  const partyId = useParty(({ party }) => party?.id ?? '');
  const people = useParty(selectVoiceList);
  return <CallNews callId={PARTY_CALL_PREFIX + partyId} participants={people} place="в голосе" />;
}

/**
 * The voice tab tells its count even at zero, while the chat tab does so from one line on: an
 * empty party reads «Голос (0)» and «Чат». A dot is left out by passing false as the extra.
 */
function Tabs() {
  const tab = useParty((state) => state.compactTab);
  const voiceCount = useParty((state) => selectVoiceList(state).length);
  const lineCount = useParty((state) => state.chat.length);
  const isPauseRequested = useParty(selectPauseRequestCount) > 0;
  const hasNewChat = useParty((state) => state.hasNewChat);
  const pauseDot = <span role="img" aria-label="Просят паузу" className={classes(css.pauseDot, marks.pulse)} />;
  const chatDot = <span role="img" aria-label="Новые сообщения" className={css.chatDot} />;

  return (
    <Segments
      kind="tabs"
      label="Разделы комнаты"
      className={css.tabs}
      value={tab}
      onChange={(compactTab) => watchParty.setView({ compactTab })}
      segments={[
        { value: 'player', label: 'Плеер' },
        { value: 'voice', label: `Голос (${voiceCount})`, extra: isPauseRequested && pauseDot },
        { value: 'chat', label: lineCount > 0 ? `Чат (${lineCount})` : 'Чат', extra: hasNewChat && chatDot },
      ]}
    />
  );
}

function Confirmation() {
  const pending = useParty((state) => state.confirmation);
  if (!pending) return null;
  // Taking run out leaves just the texts to be spread into the dialog, so a new entry in
  // CONFIRMATIONS needs no change here.
  const { run, ...texts } = CONFIRMATIONS[pending];
  const dismiss = () => watchParty.setView({ confirmation: null });
  // The dialog goes before the action starts and doesn't wait for its result.
  const confirm = () => {
    dismiss();
    void run();
  };
  return <ConfirmDialog open danger {...texts} onConfirm={confirm} onCancel={dismiss} />;
}
