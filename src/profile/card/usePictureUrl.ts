import { useSession } from '../../widgets/session/SessionProvider';
import { readPicturePath } from '../style/picturePath';

/** Turns a stored address into a loadable one, or into the empty text when it must not be loaded. */
export function usePictureUrl(): (stored: string | undefined) => string {
  const { resolveUrl } = useSession().environment.server;
  return (stored) => resolveUrl(readPicturePath(stored));
}
