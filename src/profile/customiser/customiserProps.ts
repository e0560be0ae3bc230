import type { Ref } from 'react';
import type { User } from '../../../protocol/records';
import type { CutPanorama } from '../gallery/workflows';
import type { ProfileStyle } from '../style/profileStyle';
import type { ProfileMedia } from '../style/slots';

export type CustomizerTab = 'status' | 'bg' | 'frame' | 'banner' | 'gallery';

export interface CustomizerHandle {
  switchTab(tab: CustomizerTab): void;
  revealTabs(): void;
}

/** A whole style, or a function of the latest draft, so that several changes in one event compose. */
export type StyleChange = ProfileStyle | ((latest: ProfileStyle) => ProfileStyle);

/** The caller holds the drafts and talks to the server. A control whose callback is absent is hidden. */
export interface ProfileCustomizerPanelProps {
  user: Pick<User, 'displayName' | 'username' | 'avatarUrl' | 'bannerUrl' | 'bgUrl' | 'profileMedia'>;
  draftDisplayName?: string;
  draftUsername?: string;
  draftStatusText: string;
  draftStyle: ProfileStyle;
  draftSlots?: ProfileMedia;

  saving?: boolean;
  uploadingAvatar?: boolean;
  uploadingBanner?: boolean;
  uploadingBg?: boolean;
  uploadingGallery?: boolean;
  /** A panorama is being cut or uploaded, perhaps one that an earlier panel began. */
  slicing?: boolean;
  /**
   * The caller is about to replace the drafts: nothing can be edited, saved or cancelled.
   * The panel locks itself from the cut of a panorama until `onApplyPanoramaFiles` has finished.
   */
  locked?: boolean;
  error?: string | null;
  /** Repeats what `error` is about. */
  onRetry?: () => void;

  /** Read once. Switch later through `handle`. */
  initialTab?: CustomizerTab;
  handle?: Ref<CustomizerHandle>;
  /** The banner list grows with its content instead of scrolling in a box. */
  unboundedScroll?: boolean;
  /** For a sheet of the compact layout: no surface of its own, larger touch targets. */
  compact?: boolean;
  /** In a box of bounded height the middle scrolls; in a scrolling column the footer sticks to the bottom. */
  className?: string;

  onTabChange?: (tab: CustomizerTab) => void;
  onChangeDisplayName?: (text: string) => void;
  onChangeUsername?: (text: string) => void;
  onChangeStatusText: (text: string) => void;
  onChangeStyle: (change: StyleChange) => void;
  onChangeSlots: (slots: string[]) => void;
  onPickAvatar?: () => void;
  onPickBanner?: () => void;
  onClearBanner?: () => void;
  onPickBg?: () => void;
  onClearBg?: () => void;
  onPickGalleryMedia?: (slot?: number) => void;
  onDropGalleryFiles?: (files: File[], slot?: number) => void;
  /**
   * Called as the cut begins, so that the caller can finish the work when the panel is gone. A failed cut resolves to
   * null, and the panel reports it. A rejection shows in the panorama section and keeps the start slot.
   */
  onApplyPanoramaFiles: (cutting: Promise<CutPanorama | null>) => Promise<unknown>;
  onDeleteGalleryBlock?: (blockId: string) => void;
  onDeleteGalleryMedia?: (url: string) => void;
  onSave: () => void;
  onCancel: () => void;
}

/** What every tab receives. */
export interface TabProps extends ProfileCustomizerPanelProps {
  setStyleField: <Field extends keyof ProfileStyle>(field: Field, value: ProfileStyle[Field]) => void;
}
