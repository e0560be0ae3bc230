import { useState } from 'react';
import type { Sticker } from '../../../protocol/stickers';
import { useSession } from '../../widgets/session/SessionProvider';
import { stickersOf } from '../client/stickersOf';
import { StickerMedia, type StickerMediaProps } from './StickerMedia';

interface PackStickerProps extends Omit<StickerMediaProps, 'src' | 'mimeType' | 'fileName' | 'onError'> {
  sticker: Sticker;
}

/** A sticker that lies on the server. */
export function PackSticker(props: PackStickerProps) {
  return <SignedSticker key={props.sticker.imageUrl} {...props} />;
}

/**
 * The signature may arrive after the first drawing, or expire before a lazy picture loads. The address changes only
 * when the first one is refused: otherwise every sticker would load twice and blink.
 */
function SignedSticker({ sticker: { imageUrl, packId, mimeType }, ...media }: PackStickerProps) {
  const stickers = stickersOf(useSession());
  const [firstUrl] = useState(() => stickers.resolveStickerUrl(imageUrl, packId));
  const [signedUrl, setSignedUrl] = useState<string | null>(null);
  const followSignature = () => void stickers.resolveSignedStickerUrl(imageUrl, packId).then(setSignedUrl);

  return (
    <StickerMedia
      {...media}
      src={signedUrl ?? firstUrl}
      mimeType={mimeType}
      fileName={imageUrl}
      onError={signedUrl ? undefined : followSignature}
    />
  );
}
