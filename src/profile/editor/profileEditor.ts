import type { OwnUser } from '../../../protocol/records';
import { Failure } from '../../core/failure';
import { registerRunningWork } from '../../core/runningWork';
import type { Session } from '../../core/session/session';
import type { OwnProfile } from '../ownProfile';
import { trimGallerySlots } from '../style/slots';
import { createEditorContext } from './editorContext';
import type { ProfileEditorPolicy } from './editorPolicy';
import { createGalleryActions } from './galleryActions';
import { createPictureActions } from './pictureActions';
import { cleanDrafts, differsFromStored, draftsOf, findMistake, type ProfileDrafts } from './profileDrafts';

export type ProfileEditor = ReturnType<typeof createProfileEditor>;

/** Editing one's own profile, in either layout. The drafts live as long as the screen that made the editor. */
export function createProfileEditor(
  session: Session,
  profile: OwnProfile,
  owner: OwnUser,
  policy: ProfileEditorPolicy,
) {
  const context = createEditorContext(session, profile, owner, policy);
  const { store, requireUser } = context;
  /** A save that still waits for the gallery's uploads. It has sent nothing, so discarding the drafts cancels it. */
  let pendingSave: AbortController | null = null;

  const hasUnsavedCustomization = () => {
    const { mode, drafts } = store.getState();
    const { user } = session.store.getState();
    return mode !== 'viewing' && user !== null && differsFromStored(drafts, user);
  };
  const keepEditing = () => {
    if (store.getState().mode === 'confirming') store.setState({ mode: 'editing' });
  };
  // A panorama that ends under the question has saved the style, and may leave nothing to ask about.
  store.subscribe(({ mode }) => {
    if (mode === 'confirming' && !hasUnsavedCustomization()) keepEditing();
  });

  async function saveDrafts(): Promise<string> {
    pendingSave = null;
    const drafts = cleanDrafts(store.getState().drafts);
    const mistake = findMistake(drafts);
    if (mistake) throw new Failure(mistake);

    const { displayName, username, statusText } = drafts;
    const look = { statusText, profileStyle: drafts.style, profileMedia: trimGallerySlots(drafts.slots) };
    const stored = requireUser();
    if (policy.savesNamesApart && (displayName !== stored.displayName || username !== stored.username)) {
      await profile.updateProfile({ displayName, username });
      requireUser();
    }
    const saved = await profile.updateProfile(policy.savesNamesApart ? look : { displayName, username, ...look });
    if (!saved) throw new Error('The answer holds no user');

    store.setState({ mode: 'viewing' });
    return 'Оформление профиля сохранено';
  }

  /** Waits for the gallery's uploads: its list of slots would lack their pictures. Resolves to whether it saved. */
  async function saveProfileCustomization(): Promise<boolean> {
    if (store.getState().saving) return false;
    pendingSave = new AbortController();
    const isSaved = await context.enqueue('save', saveDrafts, pendingSave.signal);
    // The reason stands in the customiser, under the question.
    if (!isSaved) keepEditing();
    return isSaved;
  }

  return {
    store,
    policy,
    /** For as long as a screen shows it. Returns the end. */
    follow: () => {
      const stops = [context.follow(), registerRunningWork(() => (hasUnsavedCustomization() ? 'unsent' : null))];
      return () => {
        for (const stop of stops) stop();
      };
    },
    ...createPictureActions(context),
    ...createGalleryActions(context),

    openProfileCustomizer: () => store.setState({ mode: 'editing', drafts: draftsOf(requireUser()), error: '' }),

    /** Does nothing while an operation runs that would overwrite the change. */
    edit: (change: (latest: ProfileDrafts) => Partial<ProfileDrafts>) => {
      const { drafts, locked, saving } = store.getState();
      if (!locked && !saving) context.patchDrafts(change(drafts));
    },

    saveProfileCustomization,

    /** Stays open when an upload that the save waited for has failed: its error shows only in the editor. */
    saveAndClose: async (close: () => void) => {
      if ((await saveProfileCustomization()) && !store.getState().error) close();
    },

    /** Calls `close`, or asks first when something would be lost. */
    requestClose: (close: () => void) => {
      if (store.getState().saving && !pendingSave && !policy.closesWhileSaving) return;
      if (hasUnsavedCustomization()) store.setState({ mode: 'confirming' });
      else close();
    },
    keepEditing,

    /** Pictures that were uploaded stay, and so does the error. */
    discardCustomizerDrafts: () => {
      pendingSave?.abort();
      store.setState({ mode: 'viewing', drafts: draftsOf(requireUser()) });
    },
  };
}
