import type { ComponentProps } from 'react';
import { Spinner } from '../../widgets/kit/Spinner';
import css from './YouTubeOverlay.module.css';

interface YouTubeOverlayProps extends Omit<ComponentProps<'div'>, 'className'> {
  videoId: string;
  /** null while the server is looking for a stream. */
  message: string | null;
}

/** Covers a YouTube video that doesn't play. Its child is the button that tries again. */
export function YouTubeOverlay({ videoId, message, children, ...attributes }: YouTubeOverlayProps) {
  return (
    <div {...attributes} className={css.overlay}>
      {message === null ? (
        <>
          <Spinner size={32} tone="text" />
          <p role="status">Загружаю видеопоток YouTube через сервер QEL...</p>
        </>
      ) : (
        <>
          <p role="alert">{message}</p>
          <div className={css.actions}>
            {children}
            <a
              href={`https://www.youtube.com/watch?v=${encodeURIComponent(videoId)}`}
              target="_blank"
              rel="noopener noreferrer"
            >
              Открыть на YouTube
            </a>
          </div>
        </>
      )}
    </div>
  );
}
