/*
 * Draws one row of the member list: avatar, name, host mark, presence, voice state and the
 * controls the viewer may use there. The member comes from the parent, while the party store tells
 * who is looking: whether the row is the viewer's own, whether the viewer hosts, and whether the
 * viewer is in the voice chat. Those answers choose between buttons and plain marks. The row keeps
 * no state of its own; its controls pass the member's user id to watchParty.
 */
import { BellOff, Crown, Mic, MicOff, Pause, Volume1, Volume2, X } from 'lucide-react';
import type { WatchPartyMember } from '../../../../../protocol/media/party';
import { FramedAvatar } from '../../../../widgets/avatar/FramedAvatar';
import { Slider } from '../../../../widgets/fields/Slider';
import { OneLine } from '../../../../widgets/format/OneLine';
import { classes } from '../../../../widgets/kit/classes';
import { EmojiIcon } from '../../../../widgets/kit/EmojiIcon';
import { Icon } from '../../../../widgets/kit/Icon';
import { IconButton } from '../../../../widgets/kit/IconButton';
import { selectIsHost, selectVoiceList, voiceOfMember } from '../../partyState';
import { useParty } from '../../useParty';
import { watchParty } from '../../watchParty';
import marks from '../marks.module.css';
import css from './MemberRow.module.css';

/** The first that applies is shown. */
const VOICE_STATES = [
  { flag: 'deafened', sign: '🔕 ', icon: BellOff, text: 'без звука' },
  { flag: 'muted', sign: '🔇 ', icon: MicOff, text: 'голос' },
  { flag: 'speaking', sign: '🔊 ', icon: Volume2, text: 'говорит' },
  { flag: 'inVoice', sign: '🎙 ', icon: Mic, text: 'в голосе' },
] as const;

/**
 * Handing over the host role is offered only to the host, and not on the host's own row. The
 * volume slider needs three things at once: the viewer is in voice, the member is in voice, and
 * the row is not the viewer's own.
 */
export function MemberRow({ member, compact }: { member: WatchPartyMember; compact: boolean }) {
  const { userId, pauseRequested } = member;
  const isOwn = useParty((state) => state.userId === userId);
  const isViewerHost = useParty(selectIsHost);
  const isViewerInVoice = useParty((state) => state.voice.joined);
  // The hook selects the whole voice list and the member is looked up in it afterwards, outside
  // the selector.
  const voice = voiceOfMember(member, useParty(selectVoiceList));
  // Outside the voice chat no sign is shown at all. Inside it the search cannot come up empty,
  // because the last entry tests inVoice itself. A member who is both muted and speaking gets the
  // muted sign, since that entry stands earlier; one who is deafened and muted gets "без звука".
  const voiceState = voice.inVoice && VOICE_STATES.find(({ flag }) => voice[flag]);
  // An empty display name falls back to the username too, which ?? would not do.
  const name = member.displayName || member.username;

  return (
    <li
      className={classes(
        css.member,
        compact ? css.compact : css.wide,
        voice.speaking && css.speaking,
        pauseRequested && css.requesting,
      )}
      data-qel-wp-member={userId}
    >
      <FramedAvatar className={css.avatar} name={name} url={member.avatarUrl} frameId={member.frameId} size={32} />
      <div className={css.name}>
        <b>
          <OneLine text={name} />
        </b>
        {member.isHost && (
          <span className={marks.plain} title="Хост комнаты">
            <Icon of={Crown} size={12} />
            Хост
          </span>
        )}
        {isViewerHost && !isOwn && (
          <button
            type="button"
            className={css.transfer}
            title={`Передать права хоста ${name}`}
            data-qel-wp-transfer-host={userId}
            onClick={() => watchParty.transferHost(userId)}
          >
            <Icon of={Crown} size={12} />
            Сделать хостом
          </button>
        )}
        {pauseRequested && <PauseRequest userId={userId} name={name} canAnswer={isViewerHost} />}
      </div>
      <p className={css.about}>
        <OneLine text={`@${member.username}`} />
        <span>
          {' • '}
          {member.online ? <span className={css.online}>в сети</span> : 'офлайн'}
          {voiceState && (
            <>
              {' • '}
              <span className={css.voice}>
                <EmojiIcon text={voiceState.sign} icon={voiceState.icon} />
                {voiceState.text}
              </span>
            </>
          )}
        </span>
      </p>
      {isViewerInVoice && voice.inVoice && !isOwn && <Volume userId={userId} name={name} />}
    </li>
  );
}

/**
 * Whoever can answer gets two buttons, one granting the pause and one dismissing the request.
 * Everyone else sees the same mark as a plain span that cannot be pressed. Both variants carry the
 * same data attribute, so a lookup by it finds either.
 */
function PauseRequest({ userId, name, canAnswer }: { userId: string; name: string; canAnswer: boolean }) {
  return (
    <span className={css.request}>
      {canAnswer ? (
        <>
          <button
            type="button"
            className={classes(marks.warning, marks.pulse)}
            title={`Поставить паузу по запросу ${name}`}
            data-qel-wp-pause-req-btn={userId}
            onClick={() => watchParty.fulfillPauseRequest(userId)}
          >
            <Icon of={Pause} size={12} solid />
            Пауза
          </button>
          <IconButton
            size="small"
            icon={X}
            label="Отклонить запрос паузы"
            onClick={() => watchParty.dismissPauseRequest(userId)}
          />
        </>
      ) : (
        <span
          className={classes(marks.warning, marks.pulse)}
          title={`${name} просит паузу`}
          data-qel-wp-pause-req-btn={userId}
        >
          <Icon of={Pause} size={12} solid />
          Пауза
        </span>
      )}
    </span>
  );
}

function Volume({ userId, name }: { userId: string; name: string }) {
  // A member without a stored volume counts as 100. The fallback is ?? and not ||, so a stored 0
  // stays 0% instead of jumping back to 100%. The slider goes up to 200, twice that default, in
  // steps of 5.
  const percent = useParty(({ voice }) => voice.peerVolumes[userId] ?? 100);
  return (
    <div className={css.volume}>
      <Icon of={Volume1} size={16} />
      <Slider
        min={0}
        max={200}
        step={5}
        value={percent}
        valueText={`${percent}%`}
        label={`Громкость: ${name}`}
        onChange={(value) => watchParty.setPeerVolume(userId, value)}
      />
      <span>{percent}%</span>
    </div>
  );
}
