/*
 * Draws a running call as one row: a wide button holding the caller's children, then icon buttons
 * for the microphone, the sound, expanding and hanging up. The muted and deafened flags come from
 * the voice state through `useVoice`, while presses go to `voice`, so an icon changes when that
 * state does and not on the press itself. Expanding is left to the parent: the wide button and the
 * expand icon both call `onExpand`.
 */
import { Headphones, Maximize2, Mic, MicOff, PhoneOff, VolumeX } from 'lucide-react';
import type { ReactNode } from 'react';
import { useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';
import { classes } from '../../widgets/kit/classes';
import { IconButton } from '../../widgets/kit/IconButton';
import css from './CallStrip.module.css';

/**
 * The keys match props of IconButton, because a value of this type is spread into it.
 */
interface ButtonTexts {
  label: string;
  title: string;
}

export interface CallStripTexts {
  /** The name of the region. */
  name: string;
  /**
   * Names what a press will do, so this one shows while the sound is on and `undeafen` while it is
   * off.
   */
  deafen: string;
  undeafen: string;
  expand: ButtonTexts;
  hangUp: ButtonTexts;
}

interface CallStripProps {
  texts: CallStripTexts;
  className?: string;
  onExpand: () => void;
  /** The lines on the main button. */
  children: ReactNode;
}

/** The running call in one row, with its four controls. */
export function CallStrip({ texts, className, onExpand, children }: CallStripProps) {
  const muted = useVoice((state) => state.muted);
  const deafened = useVoice((state) => state.deafened);

  return (
    <section className={classes(css.strip, className)} aria-label={texts.name}>
      <button type="button" className={css.room} title={texts.expand.title} onClick={onExpand}>
        {children}
      </button>
      <IconButton
        size="small"
        icon={muted ? MicOff : Mic}
        label={muted ? 'Включить микрофон' : 'Выключить микрофон'}
        className={muted ? css.red : css.green}
        onClick={() => voice.toggleMute()}
      />
      <IconButton
        size="small"
        icon={deafened ? VolumeX : Headphones}
        label={deafened ? texts.undeafen : texts.deafen}
        title={deafened ? 'Включить звук' : 'Выключить звук'}
        className={deafened ? css.amber : css.green}
        onClick={() => voice.toggleDeafen()}
      />
      <IconButton size="small" icon={Maximize2} {...texts.expand} className={css.green} onClick={onExpand} />
      <IconButton size="small" icon={PhoneOff} {...texts.hangUp} className={css.red} onClick={() => voice.leave()} />
    </section>
  );
}
