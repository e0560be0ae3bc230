import type { OwnUser } from '../../../protocol/records';
import { Failure } from '../../core/failure';
import type { Session } from '../../core/session/session';
import type { OwnProfile } from '../ownProfile';
import { trimGallerySlots } from '../style/slots';
import { createEditorContext } from './editorContext';
import type { ProfileEditorPolicy } from './editorPolicy';
import { createGalleryActions } from './galleryActions';
import { createPictureActions } from './pictureActions';
import { cleanDrafts, differsFromStored, draftsOf, findMistake, type ProfileDrafts } from './profileDrafts';

export type ProfileEditor = ReturnType<typeof createProfileEditor>;

/** Editing one's own profile, in either layout. Unsaved edits live until they are dropped, or the owner signs out. */
export function createProfileEditor(
  session: Session,
  profile: OwnProfile,
  owner: OwnUser,
  getPolicy: () => ProfileEditorPolicy,
) {
  const context = createEditorContext(session, profile, owner, getPolicy);
  const { store, requireUser } = context;
  /** A save that still waits for the gallery's uploads. It has sent nothing, so discarding the drafts cancels it. */
  let pendingSave: AbortController | null = null;
  /** What is edited while a save is on its way: the next one must store it. */
  let laterEdits: Partial<ProfileDrafts> | null = null;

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

    const edits: Partial<ProfileDrafts> = {};
    laterEdits = edits;
    try {
      await sendDrafts(drafts);
    } finally {
      laterEdits = null;
    }
    context.owesStyle = false;
    if (Object.keys(edits).length > 0) context.patchDrafts(edits);
    else store.setState({ mode: 'viewing' });
    return 'Оформление профиля сохранено';
  }

  async function sendDrafts({ displayName, username, statusText, style, slots }: ProfileDrafts): Promise<void> {
    const look = { statusText, profileStyle: style, profileMedia: trimGallerySlots(slots) };
    const stored = requireUser();
    const { savesNamesApart } = context.policy;
    if (savesNamesApart && (displayName !== stored.displayName || username !== stored.username)) {
      await profile.updateProfile({ displayName, username });
      requireUser();
    }
    const saved = await profile.updateProfile(savesNamesApart ? look : { displayName, username, ...look });
    if (!saved) throw new Error('The answer holds no user');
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
    get policy() {
      return context.policy;
    },
    ...createPictureActions(context),
    ...createGalleryActions(context),

    /** What a reload of the page would lose. */
    hasUnsentWork: () => context.isHoldingWork() || hasUnsavedCustomization(),

    /** A screen shows the editor. What is unsaved when that ends waits for the next one. */
    follow: () => {
      const stop = context.follow();
      return () => {
        stop();
        if (hasUnsavedCustomization()) keepEditing();
        else store.setState({ mode: 'viewing' });
      };
    },

    openProfileCustomizer: () => {
      context.clearErrors();
      store.setState({ mode: 'editing', ...(!context.owesStyle && { drafts: draftsOf(requireUser()) }) });
    },

    /** Does nothing while an operation runs that would overwrite the change. */
    edit: (change: (latest: ProfileDrafts) => Partial<ProfileDrafts>) => {
      const { drafts, locked } = store.getState();
      if (locked) return;
      const changes = change(drafts);
      if (laterEdits) Object.assign(laterEdits, changes);
      context.patchDrafts(changes);
    },

    saveProfileCustomization,

    /** Stays open for what was edited meanwhile, and for a failed upload, whose error shows only in the editor. */
    saveAndClose: async (close: () => void) => {
      const isSaved = await saveProfileCustomization();
      const { mode, error } = store.getState();
      if (isSaved && mode === 'viewing' && !error) close();
    },

    /** Calls `close`, or asks first when something would be lost. */
    requestClose: (close: () => void) => {
      if (store.getState().saving && !pendingSave && !context.policy.closesWhileSaving) return;
      if (hasUnsavedCustomization()) store.setState({ mode: 'confirming' });
      else close();
    },
    keepEditing,

    /** Pictures that were uploaded stay, and so does the error. */
    discardCustomizerDrafts: () => {
      pendingSave?.abort();
      context.owesStyle = false;
      store.setState({ mode: 'viewing', drafts: draftsOf(requireUser()) });
    },
  };
}
