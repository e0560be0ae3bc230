/*
 * Draws one participant of a call as a card with the avatar, state badges, name, a line about them
 * and a volume control. What is shown is worked out from the `participant` record at each render,
 * and the card keeps no state. Pressing the avatar leads to the bot's settings through the parent,
 * or to a person's profile through the frame.
 */
import { Bot, type LucideIcon, Mic, MicOff, VolumeX } from 'lucide-react';
import type { VoiceParticipant } from '../../../protocol/calls';
import { PersonVolume } from '../../calls/screens/PersonVolume';
import { describeBot, nameOf, userOf } from '../../calls/screens/participants';
import { FramedAvatar } from '../../widgets/avatar/FramedAvatar';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { Tag } from '../../widgets/kit/Tag';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import css from './ParticipantCard.module.css';

interface ParticipantCardProps {
  participant: VoiceParticipant;
  /**
   * Called for a bot's card only; a person's card opens the profile instead.
   */
  onOpenBot: () => void;
}

export function ParticipantCard({ participant, onOpenBot }: ParticipantCardProps) {
  const { openUserProfile } = useFrame();
  // Compares user ids and not socket ids, so the person's own card is recognised from whichever
  // device they joined. Without a session user the left side is undefined, and the card is treated
  // as somebody else's.
  const isOwn = useSessionState(({ user }) => user?.id) === participant.userId;
  const { isBot, muted, deafened, avatarUrl, frameId } = participant;
  // Muting wins over the speaking flag: with both true this is false, so the card doesn't glow and
  // the 'Говорит' badge can't stand next to the muted one.
  const isSpeaking = participant.speaking && !muted;
  const name = nameOf(participant);

  // Both branches give the same three props, which are spread onto the avatar button. The
  // accessible label contains the name because the title is the same on many cards.
  const action = isBot
    ? { title: 'Управление голосовым AI-ботом', 'aria-label': `Настройки AI-бота ${name}`, onClick: onOpenBot }
    : {
        title: 'Открыть профиль',
        'aria-label': `Открыть профиль ${name}`,
        onClick: () => openUserProfile(userOf(participant)),
      };

  return (
    <article
      className={classes(css.card, isSpeaking && css.speaking)}
      data-qel-voice-participant-bot={isBot ? 'true' : undefined}
    >
      <div className={css.face}>
        <button type="button" {...action}>
          <FramedAvatar
            url={avatarUrl}
            name={name}
            size={80}
            icon={isBot && <Icon of={Bot} />}
            frameId={frameId}
            speaking={isSpeaking}
            glow={isSpeaking}
          />
        </button>
        <span className={css.badges}>
          {isBot && <Badge icon={Bot} title="AI-собеседник" className={css.bot} />}
          {deafened && <Badge icon={VolumeX} title="Звук выключен" className={css.deafened} />}
          {muted && <Badge icon={MicOff} title="Микрофон выключен" className={css.muted} />}
          {isSpeaking && <Badge icon={Mic} title="Говорит" className={css.speaks} />}
        </span>
      </div>
      <h3 className={css.name}>
        <span dir="auto" title={name}>
          {name}
        </span>
        {isBot && <Tag>AI</Tag>}
      </h3>
      <p className={css.line}>{isBot ? describeBot(participant) : `@${participant.username}`}</p>
      {participant.noiseSuppression && <span className={css.chip}>Шумодав</span>}
      {!isOwn && (
        <div className={css.volume}>
          <PersonVolume userId={participant.userId} name={name} title={`Громкость ${name}`} />
        </div>
      )}
    </article>
  );
}

/**
 * The icon is the only content, so the span takes the role of an image and gets its accessible
 * name from `title`.
 */
function Badge({ icon, title, className }: { icon: LucideIcon; title: string; className?: string }) {
  return (
    <span role="img" className={classes(css.badge, className)} title={title}>
      <Icon of={icon} size={12} />
    </span>
  );
}
