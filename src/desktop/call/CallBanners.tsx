/*
 * Chooses what a room says about calls from three facts: whether the call view is shown, which
 * call the user has joined, and who is talking in this room. An open call view leaves at most the
 * way back to the text. Otherwise the joined call gets a strip, and a call going on here without
 * the user gets an invitation. Each of these acts through the frame alone.
 */
import { MessageSquare, Phone } from 'lucide-react';
import { callersIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { isOnAir } from '../../calls/session/callState';
import { useCallRoom, useVoice } from '../../calls/session/useVoice';
import { Button } from '../../widgets/kit/Button';
import { Icon } from '../../widgets/kit/Icon';
import { useFrame } from '../frame';
import css from './CallBanners.module.css';
import { CallStrip, type CallStripTexts } from './CallStrip';

const TEXTS: CallStripTexts = {
  name: 'Активный звонок',
  deafen: 'Отключить звук звонка',
  undeafen: 'Включить звук звонка',
  expand: { label: 'Открыть панель звонка', title: 'Открыть звонок' },
  hangUp: { label: 'Завершить звонок', title: 'Завершить звонок' },
};

interface CallBannersProps {
  room: Room;
  isCallViewShown: boolean;
}

/** What stands under a room's header about calls: one's own, and the one that goes on in this chat. */
export function CallBanners({ room, isCallViewShown }: CallBannersProps) {
  const callRoom = useCallRoom();
  const isChat = room.type !== 'voice';
  // A voice room counts as no chat, so it has no text to return to and gets nothing here.
  if (isCallViewShown) return isChat && <BackToChat room={room} />;

  // False also without a joined call, since `callRoom?.id` is then undefined.
  const isHere = callRoom?.id === room.id;
  // Both can show at once: a user in the call of room A who opens chat B, where 2 people talk,
  // sees the strip for A and the invitation for B.
  return (
    <>
      {callRoom && <JoinedCall callRoom={callRoom} isHere={isHere} />}
      {isChat && !isHere && callersIn(room.voiceParticipants).length > 0 && <OngoingCall room={room} />}
    </>
  );
}

function JoinedCall({ callRoom, isHere }: { callRoom: Room; isHere: boolean }) {
  const { go } = useFrame();
  const onAir = useVoice(isOnAir);
  const problem = useVoice((state) => state.micError);
  // Connecting comes before a microphone problem. Once on air, the problem is told only in the
  // call's own room; elsewhere this is false and the line is left out.
  const status = onAir ? isHere && problem : 'Подключение...';

  return (
    <CallStrip texts={TEXTS} className={css.inPane} onExpand={() => go({ kind: 'expandCall', roomId: callRoom.id })}>
      {isHere ? (
        <b>Активный голосовой звонок — развернуть</b>
      ) : (
        <b>
          Голос: <bdi>{callRoom.displayName}</bdi>
        </b>
      )}
      {status && <span>{status}</span>}
    </CallStrip>
  );
}

function OngoingCall({ room }: { room: Room }) {
  const { joinCall } = useFrame();
  // Above 0 here, because `CallBanners` draws the invitation only then.
  const count = callersIn(room.voiceParticipants).length;
  return (
    <div className={css.banner}>
      <Icon of={Phone} size={16} />
      <p>В этом чате уже общаются голосом ({count})</p>
      <Button look="invite" size="small" data-qel-active-call-banner="true" onClick={() => joinCall(room.id)}>
        Идёт голосовой звонок ({count}) — Подключиться
      </Button>
    </div>
  );
}

function BackToChat({ room }: { room: Room }) {
  const { go } = useFrame();
  return (
    <div className={css.banner}>
      <Icon of={Phone} size={16} />
      <p>
        Голосовой звонок в чате «<bdi>{room.displayName}</bdi>»
      </p>
      <Button
        size="small"
        icon={MessageSquare}
        data-qel-collapse-call-btn="true"
        onClick={() => go({ kind: 'collapseCall' })}
      >
        Вернуться к текстовому чату
      </Button>
    </div>
  );
}
