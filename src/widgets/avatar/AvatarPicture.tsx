import { type ReactNode, useEffect, useState } from 'react';
import { BoundedImage, PHOTO_PIXELS } from '../kit/BoundedImage';
import { useSession } from '../session/SessionProvider';

interface AvatarPictureProps {
  /** A full address or a server path. */
  url: string;
  name: string;
  /** Takes the place of a picture with too many pixels. */
  fallback: ReactNode;
}

/** Lists keep their avatars for hours, so one that a lost connection has broken loads again with the next one. */
export function AvatarPicture({ url, name, fallback }: AvatarPictureProps) {
  const { store, environment } = useSession();
  const [isBroken, setBroken] = useState(false);
  const [attempt, setAttempt] = useState(0);

  useEffect(() => {
    if (!isBroken) return;
    return store.subscribe(({ connected }, before) => {
      if (!connected || before.connected) return;
      setBroken(false);
      setAttempt((count) => count + 1);
    });
  }, [isBroken, store]);

  return (
    <BoundedImage
      keepsSmallCopy
      // Earlier versions sent the pictures of groups as they were.
      maxPixels={PHOTO_PIXELS}
      key={attempt}
      src={environment.server.resolveUrl(url)}
      alt={name}
      draggable={false}
      fallback={fallback}
      onLoad={() => setBroken(false)}
      onError={() => setBroken(true)}
    />
  );
}
