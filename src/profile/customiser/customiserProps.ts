import type { Ref } from 'react';
import type { User } from '../../../protocol/records';
import type { PanoramaApplyMeta } from '../gallery/workflows';
import type { GalleryGapId, GalleryLayoutId } from '../presets/gallery';
import type { ProfileStyle } from '../style/profileStyle';
import type { ProfileMedia } from '../style/slots';

export type CustomizerTab = 'status' | 'bg' | 'frame' | 'banner' | 'gallery';

export interface CustomizerHandle {
  switchTab(tab: CustomizerTab): void;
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
  /**
   * The caller is about to replace the drafts: nothing can be edited, saved or cancelled.
   * The panel locks itself from the cut of a panorama until `onApplyPanoramaFiles` has finished.
   */
  locked?: boolean;
  error?: string | null;

  /** Read once. Switch later through `handle`: a new panel would drop a panorama that is being cut. */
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
  /** Files, spans and aspects are in tile order. A rejection shows in the panorama section and keeps the start slot. */
  onApplyPanoramaFiles: (
    files: File[],
    layout: GalleryLayoutId,
    gap: GalleryGapId,
    spans: string[],
    aspects: string[],
    meta: PanoramaApplyMeta,
  ) => Promise<unknown>;
  onDeleteGalleryBlock?: (blockId: string) => void;
  onDeleteGalleryMedia?: (url: string) => void;
  onSave: () => void;
  onCancel: () => void;
}

/** What every tab receives. */
export interface TabProps extends ProfileCustomizerPanelProps {
  setStyleField: <Field extends keyof ProfileStyle>(field: Field, value: ProfileStyle[Field]) => void;
}
