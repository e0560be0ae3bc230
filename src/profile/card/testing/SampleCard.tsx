/*
 * Renders a real profile card around a made-up user, with pictures that live in memory instead of
 * on a server. `uploadSample` files a blob under an invented server path, and the session's
 * `resolveUrl` later turns that path into the blob's object URL. The paths and the session are
 * shared by the whole module, so a picture has to be uploaded before a card that shows it is
 * rendered.
 */
import type { Environment } from '../../../core/session/environment';
import type { KnownUser } from '../../../people/completeUser';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { standInSession } from '../../../widgets/testing/standInSession';
import type { ProfileShowcaseCardProps } from '../cardProps';
import { ProfileShowcaseCard } from '../ProfileShowcaseCard';

const uploads = new Map<string, string>();
/**
 * The cast hides that only `resolveUrl` exists here. A path that was not uploaded comes back
 * unchanged.
 */
const environment = { server: { resolveUrl: (path: string) => uploads.get(path) ?? path } } as Environment;
export const sessionWithSamples = standInSession({}, { environment });

/** Makes a picture loadable for sample cards, and returns its server path. */
export function uploadSample(picture: Blob): string {
  // Entries are never removed, so the map's size gives each upload a new number.
  const path = `/uploads/${uploads.size}.${picture.type === 'image/gif' ? 'gif' : 'png'}`;
  uploads.set(path, URL.createObjectURL(picture));
  return path;
}

/** Small landscapes, each in another colour. */
export function samplePictures(count: number): string[] {
  return Array.from({ length: count }, (_, index) => {
    const hue = 200 + index * 47;
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64" width="256" height="256">
      <path fill="hsl(${hue} 55% 68%)" d="M0 0h64v64H0z"/><circle cx="42" cy="24" r="8" fill="#fff4d6"/>
      <path fill="hsl(${hue} 40% 30%)" d="M0 46l18-18 18 18 12-8 16 12v14H0z"/></svg>`;
    return uploadSample(new Blob([svg], { type: 'image/svg+xml' }));
  });
}

export interface SampleCardProps extends Omit<ProfileShowcaseCardProps, 'user'> {
  user?: Partial<KnownUser>;
  /** Fields of the stored profile style. */
  look?: Record<string, unknown>;
  width?: number | string;
}

/**
 * `user` is spread last, so a `profileStyle` in it replaces `look` altogether.
 */
export function SampleCard({ user, look = {}, width = 'min(496px, 100%)', ...props }: SampleCardProps) {
  return (
    <SessionProvider session={sessionWithSamples}>
      <div style={{ width }}>
        <ProfileShowcaseCard
          user={{ id: 'u1', username: 'marina', displayName: 'Марина', profileStyle: look, ...user }}
          {...props}
        />
      </div>
    </SessionProvider>
  );
}
