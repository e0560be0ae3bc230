import { type ReactNode, useEffect, useState } from 'react';
import { isAbortError } from '../../core/failure';
import { BoundedImage } from '../kit/BoundedImage';
import { useMediaQuery } from '../kit/useMediaQuery';
import { useSession } from '../session/SessionProvider';
import { copyFace, findFaceCopy } from './faceCopies';

interface AvatarPictureProps {
  /** A full address or a server path. Another one takes another element. */
  url: string;
  name: string;
  /** Shows the picture itself, which may be an animation, instead of a small still copy. */
  moves: boolean;
  /** Takes the place of a picture that is damaged or has too many pixels. */
  fallback: ReactNode;
}

/** Lists keep their avatars for hours, so one that a lost connection has broken loads again with the next one. */
export function AvatarPicture({ url, name, moves, fallback }: AvatarPictureProps) {
  const { store, environment } = useSession();
  const src = environment.server.resolveUrl(url);
  const [copy, setCopy] = useState<string | null | undefined>(() => findFaceCopy(src));
  const [hasNoCopy, setHasNoCopy] = useState(false);
  const [isWholeShown, setWholeShown] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const [attempt, setAttempt] = useState(0);
  const isCalm = useMediaQuery('(prefers-reduced-motion: reduce)');

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt loads it anew
  useEffect(() => {
    const work = new AbortController();
    copyFace(src, work.signal).then(setCopy, (error) => isAbortError(error) || setHasNoCopy(true));
    return () => work.abort();
  }, [src, attempt]);

  useEffect(() => {
    if (!hasFailed) return;
    return store.subscribe(({ connected }, before) => {
      if (connected && !before.connected) setAttempt((count) => count + 1);
    });
  }, [hasFailed, store]);

  if (copy === null) return fallback;
  const showsWhole = copy ? moves && !isCalm : hasNoCopy;
  return (
    <>
      {copy && !isWholeShown && <img src={copy} alt={name} draggable={false} onError={() => setFailed(true)} />}
      {showsWhole && (
        <BoundedImage
          key={attempt}
          src={src}
          alt={name}
          draggable={false}
          fallback={copy ? null : fallback}
          onLoad={() => {
            setWholeShown(true);
            setFailed(false);
          }}
          onError={() => setFailed(true)}
        />
      )}
    </>
  );
}
