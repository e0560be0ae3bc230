import type { CSSProperties } from 'react';
import { classes } from '../../widgets/kit/classes';
import type { StatusColor, StatusFont } from '../presets/status';
import css from './StatusText.module.css';
import './statusStyles.css';

/** Runs of emoji with their joiners, skin tones and flags. */
const EMOJI =
  /((?:\p{Extended_Pictographic}|\p{Regional_Indicator}|\p{Emoji_Modifier}|\u200d|\ufe0f|[\u{e0020}-\u{e007f}])+)/u;

interface StatusTextProps {
  text: string;
  font?: StatusFont;
  color?: StatusColor;
}

/** A text in a status font and colour, sized relative to its parent. Other attributes go to the element. */
export function StatusText({ text, font, color, ...attributes }: StatusTextProps) {
  const isGradient = color?.category === 'fancy';
  const style = { ...font?.style, ...color?.style };

  return (
    <span
      {...attributes}
      dir="auto"
      className={classes(css.text, color?.shimmer && 'qel-text-shimmer')}
      style={isGradient ? withGlowAsFilter(style) : style}
    >
      {isGradient ? keepEmojiColours(text) : text}
    </span>
  );
}

/** A font's text shadow would be painted over the gradient. */
function withGlowAsFilter({ textShadow, filter, ...style }: CSSProperties): CSSProperties {
  const glows = textShadow?.split(', ').map((shadow) => `drop-shadow(${shadow})`);
  return { ...style, filter: glows?.join(' ') ?? filter };
}

/** Under a transparent text colour an emoji would be only a silhouette. */
function keepEmojiColours(text: string) {
  return text.split(EMOJI).map((piece, index) =>
    index % 2 === 0 ? (
      piece
    ) : (
      <span key={String(index)} className={css.emoji}>
        {piece}
      </span>
    ),
  );
}
