import css from './ChatBackgroundLayer.module.css';
import { CHAT_BG_BLUR_PX, CHAT_BG_DIM_OPACITY, type ChatBgSettings, DEFAULT_CHAT_BG_SETTINGS } from './options';

interface ChatBackgroundLayerProps {
  chatBgUrl: string;
  settings: ChatBgSettings;
}

/** On touch screens the keyboard takes a part of the height: the picture keeps its size behind it. */
function keepPictureSize(layer: HTMLElement | null): (() => void) | undefined {
  if (!layer || !matchMedia('(pointer: coarse)').matches) return undefined;
  let kept = new DOMRectReadOnly();
  const sizes = new ResizeObserver(([size]) => {
    if (!size || (size.contentRect.width === kept.width && size.contentRect.height < kept.height)) return;
    kept = size.contentRect;
    layer.style.setProperty('--picture-height', `${kept.height}px`);
  });
  sizes.observe(layer);
  return () => sizes.disconnect();
}

/** Lies under everything in its container: the device's picture, or the theme's pattern. */
export function ChatBackgroundLayer({ chatBgUrl, settings }: ChatBackgroundLayerProps) {
  if (!chatBgUrl) return <div className={`${css.layer} qel-chat-pattern-layer`} data-qel-chat-bg-layer="true" />;

  const blur = CHAT_BG_BLUR_PX[settings.blur] ?? 0;
  const dim = CHAT_BG_DIM_OPACITY[settings.dim] ?? CHAT_BG_DIM_OPACITY[DEFAULT_CHAT_BG_SETTINGS.dim];
  const isWhole = settings.fit === 'contain';
  // A blurred edge is transparent: a little larger, it lies outside.
  const veil = blur > 0 ? { filter: `blur(${blur}px)`, transform: isWhole ? undefined : 'scale(1.06)' } : undefined;

  return (
    <div ref={keepPictureSize} className={css.layer} data-qel-chat-bg-layer="true">
      {settings.fit === 'repeat' ? (
        <div
          className={css.tiles}
          style={{ backgroundImage: `url(${JSON.stringify(chatBgUrl)})`, ...veil }}
          data-qel-chat-bg-repeat="true"
        />
      ) : (
        <img
          className={isWhole ? `${css.picture} ${css.whole}` : css.picture}
          src={chatBgUrl}
          alt=""
          aria-hidden="true"
          draggable={false}
          style={veil}
          data-qel-chat-bg-img="true"
        />
      )}
      <div className={css.dim} style={{ opacity: dim }} data-qel-chat-bg-dim="true" />
    </div>
  );
}
