/*
 * Changes the signed-in person's profile on the server and brings the answers into the session's
 * user. Profile fields, pictures and removals go through changeProfile, which watches the store
 * while the request runs and merges only what is new in the answer. Activating dev merges its
 * answer without that comparison, and the actions for dev users leave the session's user alone.
 */
import type { OwnUser } from '../../../../protocol/records';
import { normalizeUsers } from '../../../../protocol/user';
import { Failure } from '../../failure';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';
import { nameOfPicture, uploadPicture } from './pictures';

export type ProfileActions = Pick<
  Session,
  | 'updateProfile'
  | 'updateProfileStyle'
  | 'uploadAvatar'
  | 'uploadBanner'
  | 'removeBanner'
  | 'uploadCustomBg'
  | 'removeCustomBg'
  | 'uploadGalleryMedia'
  | 'removeGalleryMedia'
  | 'activateDev'
  | 'getDevUsers'
  | 'deleteDevUser'
>;

interface UserAnswer {
  user?: Partial<OwnUser>;
}

export function createProfileActions(core: SessionCore): ProfileActions {
  const { environment, store } = core;
  const { server } = environment;

  // Throws before anything is sent when nobody is signed in. The actions that use it are async, so
  // their callers get a rejection.
  const ownId = () => {
    const { user } = store.getState();
    if (!user) throw new Failure('Пользователь не авторизован');
    return user.id;
  };
  const ownPath = (part: string) => `/api/users/${encodeURIComponent(ownId())}/${part}`;
  const merge = ({ user }: UserAnswer) => (user ? core.mergeSessionUser(user) : null);

  /** An answer can arrive after later changes. A value that the store has held since the request began would undo them. */
  async function changeProfile(request: Promise<UserAnswer>): Promise<OwnUser | null> {
    // The present record is put in by hand, since the subscription tells only of later ones.
    // Watching ends with the request, whether it succeeds or fails.
    const held = new Set([store.getState().user]);
    const stopWatching = store.subscribe(({ user }) => held.add(user));
    const { user } = await request.finally(stopWatching);
    if (!user) return null;

    // Say a name goes from A to B during the request, and the late answer still has A: that was
    // held, so it is left out and B stays. A name C that was never held is merged. JSON is
    // compared because equal lists or objects needn't be the same object.
    const wasHeld = (field: keyof OwnUser) =>
      [...held].some((record) => JSON.stringify(record?.[field]) === JSON.stringify(user[field]));
    const changes = Object.entries(user).filter(([field]) => !wasHeld(field as keyof OwnUser));
    // The id was normally held from the start and so is filtered out with the unchanged fields. It
    // is set again so that the merge gets it.
    return core.mergeSessionUser({ ...Object.fromEntries(changes), id: user.id });
  }
  const changePicture = (part: string, form: FormData | null, failure: string) =>
    changeProfile(uploadPicture(server, ownPath(part), form, failure));
  const updateProfile: Session['updateProfile'] = async (patch) =>
    changeProfile(server.apiFetch(ownPath('profile'), patch));

  return {
    updateProfile,
    updateProfileStyle: updateProfile,

    uploadAvatar: async (picture, original) => {
      const form = new FormData();
      form.append('avatar', picture, nameOfPicture('avatar', picture));
      if (original) {
        // An original without a type borrows that of the edited picture. It matters only if the
        // original has no file name: with image/webp it is then called avatar-original.webp.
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
      await changeProfile(server.apiFetch(ownPath('banner'), undefined, 'DELETE'));
    },
    uploadCustomBg: async (picture) => {
      const form = new FormData();
      form.append('bg', picture, nameOfPicture('bg', picture));
      return changePicture('bg', form, 'Ошибка загрузки фона');
    },
    // Without a form, uploadPicture sends a DELETE to the same path.
    removeCustomBg: async () => changePicture('bg', null, 'Ошибка удаления фона'),
    uploadGalleryMedia: async (picture, slot) => {
      const form = new FormData();
      form.append('media', picture, nameOfPicture('media', picture));
      // Compared with undefined, because slot 0 would fail a plain truth test and lose its
      // parameter.
      return changePicture(slot === undefined ? 'gallery' : `gallery?slot=${slot}`, form, 'Ошибка загрузки фото');
    },
    removeGalleryMedia: async (url, keepSlot = false) => {
      // Encoded, so that an & within the picture's address doesn't begin another parameter.
      const path = ownPath(`gallery?url=${encodeURIComponent(url)}${keepSlot ? '&keepSlot=1' : ''}`);
      return changeProfile(server.apiFetch(path, undefined, 'DELETE'));
    },

    activateDev: async (code) => {
      // An answer without a user merges nothing and ends in the failure below.
      const user = merge(await server.apiFetch<UserAnswer>('/api/dev/activate', { userId: ownId(), code }));
      if (!user) throw new Failure('Ошибка сервера');
    },
    getDevUsers: async () => {
      const query = new URLSearchParams({ userId: ownId() });
      const { users } = await server.apiFetch(`/api/dev/users?${query}`);
      return normalizeUsers(users);
    },
    deleteDevUser: async (userId) => {
      // The query names who asks, the path whom to delete.
      const query = new URLSearchParams({ userId: ownId() });
      await server.apiFetch(`/api/dev/users/${encodeURIComponent(userId)}?${query}`, undefined, 'DELETE');
    },
  };
}
