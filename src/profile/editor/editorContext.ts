import { createStore, type StoreApi } from 'zustand/vanilla';
import type { OwnUser } from '../../../protocol/records';
import { createAbortError, describeError, type FailureTexts, failureText, isAbortError } from '../../core/failure';
import type { Session } from '../../core/session/session';
import { createMutex } from '../../core/tools/mutex';
import { showNotice } from '../../widgets/notices/notices';
import type { OwnProfile } from '../ownProfile';
import type { EditorOperation, ProfileEditorPolicy } from './editorPolicy';
import { draftsOf, type ProfileDrafts, rebaseDrafts } from './profileDrafts';

type BusyFlag =
  'uploadingAvatar' | 'uploadingBanner' | 'uploadingBg' | 'uploadingGallery' | 'slicing' | 'saving' | 'locked';

/** `locked`: a running operation will replace the drafts, so they can't be edited. */
export interface ProfileEditorState extends Record<BusyFlag, boolean> {
  /** "confirming": editing, under the question about unsaved changes. */
  mode: 'viewing' | 'editing' | 'confirming';
  drafts: ProfileDrafts;
  error: string;
}

const BUSY_FLAGS = {
  uploadAvatar: ['uploadingAvatar'],
  uploadBanner: ['uploadingBanner'],
  removeBanner: ['uploadingBanner'],
  uploadBg: ['uploadingBg'],
  removeBg: ['uploadingBg'],
  addMedia: ['uploadingGallery'],
  removeMedia: ['uploadingGallery'],
  addPanorama: ['uploadingGallery', 'slicing', 'locked'],
  deleteBlock: ['uploadingGallery', 'locked'],
  save: ['saving'],
} satisfies Record<EditorOperation, BusyFlag[]>;

/** Resolves to the sentence that announces its success, if there is one. */
type Work = () => Promise<string | undefined>;

/** What the editor's operations share. */
export interface EditorContext {
  readonly profile: OwnProfile;
  readonly policy: ProfileEditorPolicy;
  readonly store: StoreApi<ProfileEditorState>;
  /** The slot of the draft that the picture now being uploaded is meant for. */
  targetSlot?: number;
  /** The stored record. Cancels the calling operation once its owner has signed out. */
  requireUser(): OwnUser;
  patchDrafts(patch: Partial<ProfileDrafts>): void;
  describeFailure(error: unknown, texts: FailureTexts): string;
  /** Holds the operation's busy flags and shows its outcome. Resolves to whether it succeeded; never rejects. */
  run(operation: EditorOperation, work: Work): Promise<boolean>;
  /** `run` for whatever changes the slots: each request builds on the answer to the one before. */
  enqueue(operation: EditorOperation, work: Work, cancelWaiting?: AbortSignal): Promise<boolean>;
  /** Keeps the drafts in step with the stored record while a screen shows them. Returns the unsubscribe. */
  follow(): () => void;
}

export function createEditorContext(
  session: Session,
  profile: OwnProfile,
  owner: OwnUser,
  policy: ProfileEditorPolicy,
): EditorContext {
  const store = createStore<ProfileEditorState>(() => ({
    mode: 'viewing',
    drafts: draftsOf(owner),
    error: '',
    ...readBusyFlags([]),
  }));
  const running: EditorOperation[] = [];
  const inTurn = createMutex();
  let isShown = false;
  let failureCount = 0;
  let stopRebasing: (() => void) | undefined;

  const isSignedIn = () => session.store.getState().user?.id === owner.id;

  /** Operations outlive the screen, and those still to come in the queue read the drafts. */
  const updateSubscription = () => {
    if (isShown || running.length > 0) {
      stopRebasing ??= session.store.subscribe(({ user }, { user: before }) => {
        if (user === before || user?.id !== owner.id || !before) return;
        store.setState(({ drafts }) => ({ drafts: rebaseDrafts(drafts, before, user, context.targetSlot) }));
      });
    } else {
      stopRebasing?.();
      stopRebasing = undefined;
    }
  };

  const showFailure = (operation: EditorOperation, error: unknown) => {
    failureCount += 1;
    const text = context.describeFailure(error, policy.failureTexts[operation]);
    if (policy.inlineFailures === 'all' || policy.inlineFailures.includes(operation)) store.setState({ error: text });
    if (!isShown || (policy.showsNotices && operation !== 'save')) showNotice(text, 'error');
  };

  const context: EditorContext = {
    profile,
    policy,
    store,
    requireUser: () => {
      const { user } = session.store.getState();
      if (user?.id !== owner.id) throw createAbortError();
      return user;
    },
    patchDrafts: (patch) => store.setState(({ drafts }) => ({ drafts: { ...drafts, ...patch } })),
    describeFailure: (error, texts) => {
      const text = describeError(error, texts);
      return policy.showsStatusCodes ? failureText(error, text) : text;
    },
    run: async (operation, work) => {
      const failuresBefore = failureCount;
      running.push(operation);
      updateSubscription();
      store.setState({ error: '', ...readBusyFlags(running) });
      try {
        const success = await work();
        // The notice would replace that of an upload which has just failed.
        const hidesFailure = failureCount > failuresBefore;
        if (success && policy.showsNotices && isSignedIn() && !hidesFailure) showNotice(success, 'success');
        return true;
      } catch (error) {
        if (!isAbortError(error) && isSignedIn()) showFailure(operation, error);
        return false;
      } finally {
        running.splice(running.indexOf(operation), 1);
        updateSubscription();
        store.setState(readBusyFlags(running));
      }
    },
    enqueue: (operation, work, cancelWaiting) => {
      const start = () => {
        context.requireUser();
        return work();
      };
      return context.run(operation, () => inTurn(start, { signal: cancelWaiting }));
    },
    follow: () => {
      isShown = true;
      updateSubscription();
      return () => {
        isShown = false;
        updateSubscription();
      };
    },
  };
  return context;
}

function readBusyFlags(running: readonly EditorOperation[]): Record<BusyFlag, boolean> {
  const flags = running.flatMap<BusyFlag>((operation) => BUSY_FLAGS[operation]);
  return {
    uploadingAvatar: flags.includes('uploadingAvatar'),
    uploadingBanner: flags.includes('uploadingBanner'),
    uploadingBg: flags.includes('uploadingBg'),
    uploadingGallery: flags.includes('uploadingGallery'),
    slicing: flags.includes('slicing'),
    saving: flags.includes('saving'),
    locked: flags.includes('locked'),
  };
}
