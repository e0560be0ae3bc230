/*
 * Draws one ornament as an SVG laid over the avatar. Shapes too fine for a compact avatar are
 * dropped first, then gradients are written out under ids of this instance, and paths refer to
 * them through those ids. The outer span carries place and motion, the svg inside it the light.
 */
import { type CSSProperties, useId } from 'react';
import css from './FrameLayer.module.css';
import { type Gradient, type Ornament, type Shape, sized } from './frameDrawing';

interface FrameOrnamentProps {
  ornament: Ornament;
  compact: boolean;
}

export function FrameOrnament({ ornament, compact }: FrameOrnamentProps) {
  // Gradients are found by id in the whole page: each drawn avatar needs ids of its own.
  const id = useId();
  const { canvas = [120, 120], gradients = {}, glow, motion } = ornament;
  const shapes = compact ? ornament.shapes.filter((shape) => !shape.fine) : ornament.shapes;
  // An ornament made only of fine shapes leaves no empty svg on a small avatar.
  if (shapes.length === 0) return null;

  const light = glow && `drop-shadow(0 0 ${sized(glow[0], compact)}px ${glow[1]})`;
  // A gradient's name becomes a reference, and other colours pass through. An absent one must
  // become 'none', since SVG fills a path black by default.
  const paint = (color = 'none') => (color in gradients ? `url(#${id}${color})` : color);

  return (
    <span className={`${css.ornament} ${motion ? css[motion] : ''}`} style={place(ornament, compact)}>
      <svg viewBox={`0 0 ${canvas[0]} ${canvas[1]}`} style={{ filter: light }} aria-hidden="true">
        {Object.entries(gradients).map(([name, gradient]) => (
          <GradientRow key={name} id={id + name} gradient={gradient} />
        ))}
        {shapes.flatMap((shape) => {
          const look = { ...drawing(shape, compact), fill: paint(shape.fill), stroke: paint(shape.stroke) };
          // The path alone is no key: the petals of one ornament share it and differ only in their
          // transform.
          const key = shape.d + shape.transform;
          const drawn = <path key={key} {...look} />;
          if (!shape.mirrored) return drawn;
          // Sends x to the canvas width minus x: on a canvas of 160, 34 lands on 126. This
          // transform replaces the shape's own, so a mirrored shape has to be drawn in place.
          return [drawn, <path key={`${key}mirrored`} {...look} transform={`translate(${canvas[0]} 0) scale(-1 1)`} />];
        })}
      </svg>
    </span>
  );
}

function GradientRow({ id, gradient }: { id: string; gradient: Gradient }) {
  const { from, to, stops } = gradient;
  return (
    <linearGradient id={id} x1={from[0]} y1={from[1]} x2={to[0]} y2={to[1]}>
      {stops.map(([color, offset]) => (
        <stop key={offset} offset={offset} stopColor={color} />
      ))}
    </linearGradient>
  );
}

function drawing({ d, width, dash, opacity, transform }: Shape, compact: boolean) {
  return {
    d,
    strokeWidth: width && sized(width, compact),
    strokeDasharray: dash,
    strokeLinecap: 'round',
    strokeLinejoin: 'round',
    opacity,
    transform,
  } as const;
}

function place({ above, beyond = 0, beyondSides = beyond }: Ornament, compact: boolean): CSSProperties {
  if (above) return { left: '50%', width: share(sized(above.width, compact)), top: share(sized(above.top, compact)) };
  // Negative insets enlarge the box. Shares of 0.1 and 0.24 give "-10% -24%": the box is 1.2
  // avatars high and 1.48 wide.
  return { inset: `${share(-sized(beyond, compact))} ${share(-sized(beyondSides, compact))}` };
}

function share(part: number): string {
  return `${100 * part}%`;
}
