/*
 * Turns changes of the own profile into requests under the user's path and hands each pending
 * answer to `session.changeOwnRecord`, whose result goes back to the caller. Plain fields travel
 * through `change`, while pictures go as form data through `changePicture`, which also takes the
 * message for a failure. No state is kept here: the id and the current gallery are read from the
 * session at each call. Only the gallery upload looks further after an error, because the picture
 * may have been stored although its answer was lost.
 */
import type { OwnUser, User } from '../../protocol/records';
import { isAbortError, isDefiniteRefusal } from '../core/failure';
import { nameOfPicture, uploadPicture } from '../core/server/pictures';
import { requireOwnId } from '../core/session/ownRecord';
import { perSession } from '../core/session/perSession';
import type { OwnRecordAnswer, Session } from '../core/session/session';

export interface ProfileStylePatch {
  statusText?: string;
  profileStyle?: User['profileStyle'];
  profileMedia?: string[];
}

export interface ProfilePatch extends ProfileStylePatch {
  displayName?: string;
  username?: string;
}

/** What a person changes about the own profile on the server. Operations throw a `Failure` to show. */
export interface OwnProfile {
  /** Saves the names, and a style that changes with them in the same request. */
  updateProfile(patch: ProfilePatch): Promise<OwnUser | null>;
  updateProfileStyle(patch: ProfileStylePatch): Promise<OwnUser | null>;
  uploadAvatar(picture: Blob, original?: Blob): Promise<void>;
  uploadBanner(picture: Blob): Promise<void>;
  removeBanner(): Promise<void>;
  uploadCustomBg(picture: Blob): Promise<OwnUser | null>;
  removeCustomBg(): Promise<OwnUser | null>;
  /** Without a slot the server takes the first empty one. It never overwrites a filled one. */
  uploadGalleryMedia(picture: Blob, slot?: number): Promise<OwnUser | null>;
  /** Without `keepSlot` the later pictures move up. */
  removeGalleryMedia(url: string, keepSlot?: boolean): Promise<OwnUser | null>;
}

export const ownProfileOf = perSession(createOwnProfile);

function createOwnProfile(session: Session): OwnProfile {
  const { server } = session.environment;

  // The id is looked up at each call, not when the profile object is created. An empty `part` adds
  // no slash and leaves the path of the user itself.
  const ownPath = (part: string) => `/api/users/${encodeURIComponent(requireOwnId(session))}${part && `/${part}`}`;
  const change = (part: string, body?: object, method?: string) =>
    session.changeOwnRecord(server.apiFetch<OwnRecordAnswer>(ownPath(part), body, method));
  const changePicture = (part: string, form: FormData | null, failure: string) =>
    session.changeOwnRecord(uploadPicture<OwnRecordAnswer>(server, ownPath(part), form, failure));

  return {
    // Being `async` turns an exception thrown while the path is built into a rejected promise, so
    // callers have one way to handle failures.
    updateProfile: async (patch) => change('profile', patch),
    updateProfileStyle: async (patch) => change('profile', patch),

    uploadAvatar: async (picture, original) => {
      const form = new FormData();
      form.append('avatar', picture, nameOfPicture('avatar', picture));
      if (original) {
        // A blob may have an empty type; the name of the original then follows the type of the
        // picture sent with it.
        const type = original.type || picture.type;
        form.append('original', original, nameOfPicture('avatar-original', original, type));
      }
      await changePicture('avatar', form, 'Ошибка загрузки');
    },
    uploadBanner: async (picture) => {
      const form = new FormData();
      form.append('banner', picture, nameOfPicture('banner', picture));
      await changePicture('banner', form, 'Ошибка загрузки шапки');
    },
    removeBanner: async () => {
      await change('banner', undefined, 'DELETE');
    },
    uploadCustomBg: async (picture) => {
      const form = new FormData();
      form.append('bg', picture, nameOfPicture('bg', picture));
      return changePicture('bg', form, 'Ошибка загрузки фона');
    },
    removeCustomBg: async () => changePicture('bg', null, 'Ошибка удаления фона'),
    uploadGalleryMedia: async (picture, slot) => {
      const form = new FormData();
      form.append('media', picture, nameOfPicture('media', picture));
      // Has to be read before the upload starts: afterwards the store may already contain the new
      // picture, and nothing would look new.
      const before = session.store.getState().user?.profileMedia;
      // With ['a'] before and ['a', 'b'] after, 'b' is new. If a slot was given, it must also sit
      // there: slot 1 matches, slot 2 does not. Without a slot any place will do.
      const isNew = (url: string, place: number) => url && !before?.includes(url) && (slot ?? place) === place;
      const path = slot === undefined ? 'gallery' : `gallery?slot=${slot}`;
      return changePicture(path, form, 'Ошибка загрузки фото').catch(async (error) => {
        // After an abort or a definite refusal there is no doubt to resolve, so the error goes
        // straight to the caller.
        if (isAbortError(error) || isDefiniteRefusal(error)) throw error;
        // If only the answer was lost, another try would add it a second time.
        const user = await change('').catch(() => null);
        // If the second request fails too, or shows no new picture, the caller gets the first
        // error, which tells why the upload failed.
        if (!user?.profileMedia.some(isNew)) throw error;
        return user;
      });
    },
    // The picture's address is itself a query value, so it is encoded to keep its own `&` or `?`
    // from splitting the query.
    removeGalleryMedia: async (url, keepSlot = false) =>
      change(`gallery?url=${encodeURIComponent(url)}${keepSlot ? '&keepSlot=1' : ''}`, undefined, 'DELETE'),
  };
}
