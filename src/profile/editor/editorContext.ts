import { createStore, type StoreApi } from 'zustand/vanilla';
import type { OwnUser } from '../../../protocol/records';
import {
  createAbortError,
  describeError,
  type FailureTexts,
  failureText,
  isAbortError,
  judge,
} from '../../core/failure';
import type { Session } from '../../core/session/session';
import { createMutex } from '../../core/tools/mutex';
import { showNotice } from '../../widgets/notices/notices';
import type { OwnProfile } from '../ownProfile';
import type { EditorOperation, ProfileEditorPolicy } from './editorPolicy';
import { draftsOf, type ProfileDrafts, rebaseDrafts } from './profileDrafts';

type BusyFlag =
  'uploadingAvatar' | 'uploadingBanner' | 'uploadingBg' | 'uploadingGallery' | 'slicing' | 'saving' | 'locked';

interface EditorFailure {
  error: string;
  /** Repeats the upload that `error` is about, with the pictures that were chosen for it. */
  retry: (() => void) | null;
}

/** `locked`: a running operation will replace the drafts, so they can't be edited. */
export interface ProfileEditorState extends Record<BusyFlag, boolean>, EditorFailure {
  /** "confirming": editing, under the question about unsaved changes. */
  mode: 'viewing' | 'editing' | 'confirming';
  drafts: ProfileDrafts;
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

/** They hold pictures that somebody has chosen. */
const UPLOADS: readonly EditorOperation[] = ['uploadAvatar', 'uploadBanner', 'uploadBg', 'addMedia'];

/** Resolves to the sentence that announces its success, if there is one. */
type Work = () => Promise<string | undefined>;

/** What the editor's operations share. */
export interface EditorContext {
  readonly profile: OwnProfile;
  readonly policy: ProfileEditorPolicy;
  readonly store: StoreApi<ProfileEditorState>;
  /** The slot of the draft that the picture now being uploaded is meant for. */
  targetSlot?: number;
  /** Pictures have come or gone on the server, while the style that belongs to them is still a draft. */
  owesStyle: boolean;
  /** The stored record. Cancels the calling operation once its owner has signed out. */
  requireUser(): OwnUser;
  patchDrafts(patch: Partial<ProfileDrafts>): void;
  describeFailure(error: unknown, texts: FailureTexts): string;
  /** An operation runs, or an upload can be repeated. */
  isHoldingWork(): boolean;
  /** Forgets what went wrong, except for uploads that can be repeated. */
  clearErrors(): void;
  /** Holds the operation's busy flags and shows its outcome. Resolves to whether it succeeded; never rejects. */
  run(operation: EditorOperation, work: Work, retry?: () => void): Promise<boolean>;
  /** `run` for whatever changes the slots: each request builds on the answer to the one before. */
  enqueue(operation: EditorOperation, work: Work, cancelWaiting?: AbortSignal): Promise<boolean>;
  /** A screen shows the editor, and with it the failures. Returns its end. */
  follow(): () => void;
}

export function createEditorContext(
  session: Session,
  profile: OwnProfile,
  owner: OwnUser,
  getPolicy: () => ProfileEditorPolicy,
): EditorContext {
  const store = createStore<ProfileEditorState>(() => ({
    mode: 'viewing',
    drafts: draftsOf(owner),
    error: '',
    retry: null,
    ...readBusyFlags([]),
  }));
  const running: EditorOperation[] = [];
  const inTurn = createMutex();
  const failures = new Map<EditorOperation, EditorFailure>();
  let failureCount = 0;
  let isShown = false;

  const isSignedIn = () => session.store.getState().user?.id === owner.id;

  /** The drafts keep in step with the stored record, also while no screen shows them. */
  const stopRebasing = session.store.subscribe(({ user }, { user: before }) => {
    if (user?.id !== owner.id) return stopRebasing();
    if (!before || user === before) return;
    store.setState(({ drafts }) => ({ drafts: rebaseDrafts(drafts, before, user, context.targetSlot) }));
  });

  const showLatestFailure = () => store.setState({ error: '', retry: null, ...[...failures.values()].at(-1) });

  const addFailure = (operation: EditorOperation, error: unknown, repeat: () => void) => {
    failureCount += 1;
    const { failureTexts, inlineFailures, showsNotices } = context.policy;
    const text = context.describeFailure(error, failureTexts[operation]);
    const retry = UPLOADS.includes(operation) && judge(error) !== 'refused' ? repeat : null;
    if (retry || inlineFailures === 'all' || inlineFailures.includes(operation)) {
      failures.set(operation, { error: text, retry });
      showLatestFailure();
    }
    if (!isShown || (showsNotices && operation !== 'save')) showNotice(text, 'error');
  };

  const context: EditorContext = {
    profile,
    get policy() {
      return getPolicy();
    },
    store,
    owesStyle: false,
    requireUser: () => {
      const { user } = session.store.getState();
      if (user?.id !== owner.id) throw createAbortError();
      return user;
    },
    patchDrafts: (patch) => store.setState(({ drafts }) => ({ drafts: { ...drafts, ...patch } })),
    describeFailure: (error, texts) => {
      const text = describeError(error, texts);
      return context.policy.showsStatusCodes ? failureText(error, text) : text;
    },
    isHoldingWork: () => running.length > 0 || [...failures.values()].some(({ retry }) => retry),
    clearErrors: () => {
      for (const [operation, { retry }] of failures) if (!retry) failures.delete(operation);
      showLatestFailure();
    },
    run: async (operation, work, retry = () => void context.run(operation, work)) => {
      const failuresBefore = failureCount;
      running.push(operation);
      failures.delete(operation);
      context.clearErrors();
      store.setState(readBusyFlags(running));
      try {
        const success = await work();
        // The notice would replace that of an upload which has just failed.
        const hidesFailure = failureCount > failuresBefore;
        if (success && context.policy.showsNotices && isSignedIn() && !hidesFailure) showNotice(success, 'success');
        return true;
      } catch (error) {
        if (!isAbortError(error) && isSignedIn()) addFailure(operation, error, retry);
        return false;
      } finally {
        running.splice(running.indexOf(operation), 1);
        store.setState(readBusyFlags(running));
      }
    },
    enqueue: (operation, work, cancelWaiting) => {
      const start = () => {
        context.requireUser();
        return work();
      };
      const retry = () => void context.enqueue(operation, work);
      return context.run(operation, () => inTurn(start, { signal: cancelWaiting }), retry);
    },
    follow: () => {
      isShown = true;
      return () => {
        isShown = false;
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
