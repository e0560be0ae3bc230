/*
 * Keeps one editor per session outside React and turns its state into props for the card and the
 * customiser. Drafts flow from the editor's store into both sets of props, and changes go back
 * through `editor.edit`, so neither view holds a copy that must be synchronised. Because the
 * editor outlives the screen, a remounted screen finds the same drafts.
 */
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { OwnUser } from '../../../protocol/records';
import type { Layout } from '../../core/layoutChoice';
import { registerRunningWork } from '../../core/runningWork';
import { perSession } from '../../core/session/perSession';
import { lazyComponent, useLazyComponent } from '../../widgets/kit/lazyComponent';
import { useLayoutLock } from '../../widgets/overlays/useLayoutLock';
import { useSession } from '../../widgets/session/SessionProvider';
import type { ProfileCustomizerPanelProps } from '../customiser/customiserProps';
import { ownProfileOf } from '../ownProfile';
import { compactEditorPolicy, type ProfileEditorPolicy, wideEditorPolicy } from './editorPolicy';
import { createProfileEditor, type ProfileEditor } from './profileEditor';
import { usePicturePickers } from './usePicturePickers';

const customizerPanel = lazyComponent<ProfileCustomizerPanelProps>(
  async () => (await import('../customiser/ProfileCustomizerPanel')).ProfileCustomizerPanel,
);

/**
 * `satisfies` makes a layout without a policy a compile error.
 */
const POLICIES = { compact: compactEditorPolicy, wide: wideEditorPolicy } satisfies Record<Layout, ProfileEditorPolicy>;

/** One editor for each signed-in person. A tapped notification takes the screen away, but not what was edited there. */
const editorOf = perSession((session) => {
  // Looks the layout up on every call, so an editor that already exists follows a change of
  // layout.
  const getPolicy = () => POLICIES[session.getPolicy().layout];
  // Built on first use and dropped when the session ends. While it is null, no unsent work is
  // reported.
  let current: ProfileEditor | null = null;
  registerRunningWork(() => (current?.hasUnsentWork() ? 'unsent' : null));
  session.registerAbility({
    onEnd: () => {
      current = null;
    },
  });
  // `owner` counts only for the call that creates the editor; later calls get the existing one,
  // whatever they pass.
  return (owner: OwnUser) => {
    current ??= createProfileEditor(session, ownProfileOf(session), owner, getPolicy);
    return current;
  };
});

export type ProfileEditing = ReturnType<typeof useProfileEditor>;

/** The editor, wired to card and customiser. The calling screen places them and renders `pickers`. */
export function useProfileEditor(user: OwnUser) {
  const session = useSession();
  // The initialiser runs once per mount, so the screen keeps its editor even when `user` is a new
  // object after a save.
  const [editor] = useState(() => editorOf(session)(user));
  const { mode, drafts, error, retry, slicing, saving, locked, ...uploadFlags } = useStore(editor.store);
  const { pick, pickers } = usePicturePickers(editor);
  /** Null outside edit mode, and until its code has loaded. */
  const Customizer = useLazyComponent(customizerPanel, mode !== 'viewing', editor.discardCustomizerDrafts);
  // The cleanup matters as much as the start: on unmount, a mode of 'confirming' goes back to
  // 'editing' if drafts are unsaved, and without unsaved drafts the mode becomes 'viewing'.
  useEffect(() => editor.follow(), [editor]);
  // Covers 'confirming' as well as 'editing', so the lock holds while the question is open.
  useLayoutLock(mode !== 'viewing');

  const pickGalleryMedia = (slot?: number) => pick('gallery', slot);
  // Shared by card and customiser. The two clear actions depend on the stored `user`, not on the
  // drafts, and are undefined when there is no picture to clear.
  const pictureControls = {
    ...uploadFlags,
    onPickAvatar: () => pick('avatar'),
    onPickBanner: () => pick('banner'),
    onPickBg: () => pick('bg'),
    onClearBanner: user.bannerUrl ? editor.clearProfileBanner : undefined,
    onClearBg: user.bgUrl ? editor.deleteCustomProfileBackground : undefined,
    onDeleteGalleryMedia: editor.removeGalleryMediaItem,
  };

  const cardProps = {
    ...pictureControls,
    editable: true,
    previewDisplayName: drafts.displayName,
    previewUsername: drafts.username,
    previewStatusText: drafts.statusText,
    previewStyle: drafts.style,
    previewMedia: drafts.slots,
    onAddGalleryMedia: pickGalleryMedia,
  };

  // `onSave` and `onCancel` are left out of the type, so the calling screen has to supply them.
  const customizerProps: Omit<ProfileCustomizerPanelProps, 'onSave' | 'onCancel'> = {
    ...pictureControls,
    user,
    slicing,
    saving,
    locked,
    error,
    onRetry: retry ?? undefined,
    unboundedScroll: true,
    draftDisplayName: drafts.displayName,
    draftUsername: drafts.username,
    draftStatusText: drafts.statusText,
    draftStyle: drafts.style,
    draftSlots: drafts.slots,
    onChangeDisplayName: (displayName) => editor.edit(() => ({ displayName })),
    onChangeUsername: (username) => editor.edit(() => ({ username })),
    onChangeStatusText: (statusText) => editor.edit(() => ({ statusText })),
    // A function is applied to the style in the store, not to the rendered one, so two changes
    // made before the next render both count.
    onChangeStyle: (change) =>
      editor.edit(({ style }) => ({ style: typeof change === 'function' ? change(style) : change })),
    onChangeSlots: (slots) => editor.edit(() => ({ slots })),
    onPickGalleryMedia: pickGalleryMedia,
    onDropGalleryFiles: editor.policy.uploadsBatches ? editor.addGalleryMediaFiles : undefined,
    onApplyPanoramaFiles: editor.applyPanoramaFiles,
    onDeleteGalleryBlock: editor.deleteGalleryPanoramaBlock,
  };

  return { editor, mode, error, retry: retry ?? undefined, saving, Customizer, cardProps, customizerProps, pickers };
}
