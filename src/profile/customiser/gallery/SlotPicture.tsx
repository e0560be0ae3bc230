import { usePictureUrl } from '../../card/usePictureUrl';

interface SlotPictureProps {
  url: string | undefined;
  alt: string;
  className: string | undefined;
}

export function SlotPicture({ url, alt, className }: SlotPictureProps) {
  const pictureUrl = usePictureUrl();
  // Dragged by itself, a picture would arrive in the next cell as a file to upload.
  return <img className={className} src={pictureUrl(url) || undefined} alt={alt} draggable={false} />;
}
