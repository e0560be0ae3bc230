import type { ReactNode, Ref } from 'react';
import type { KnownUser } from '../../people/completeUser';
import type { ProfileStyle } from '../style/profileStyle';
import type { ProfileMedia } from '../style/slots';

export interface GalleryActions {
  uploadingGallery?: boolean;
  /** Gets the loadable address. */
  onGalleryClick?: (url: string, slot: number) => void;
  /** Without a slot when the button above the gallery was pressed. */
  onAddGalleryMedia?: (slot?: number) => void;
  /** Gets the address as the slot list holds it. */
  onDeleteGalleryMedia?: (url: string) => void;
}

/** What every piece of the gallery is drawn from. */
export interface Gallery {
  /** Without empty entries at the end. */
  slots: ProfileMedia;
  style: ProfileStyle;
  editable: boolean;
  actions: GalleryActions;
}

export interface BannerActions {
  uploadingBanner?: boolean;
  uploadingBg?: boolean;
  onBannerClick?: () => void;
  onPickBanner?: () => void;
  onClearBanner?: () => void;
  onPickBg?: () => void;
  onClearBg?: () => void;
}

export interface IdentityActions {
  /** Shows a tick beside the username. */
  copiedUsername?: boolean;
  uploadingAvatar?: boolean;
  onCopyUsername?: () => void;
  /** Called only for a user who has a picture. */
  onAvatarClick?: () => void;
  onPickAvatar?: () => void;
}

/** An edit control whose callback is absent is hidden. A preview replaces the user's value, also when it is empty. */
export interface ProfileShowcaseCardProps extends GalleryActions, BannerActions, IdentityActions {
  user: KnownUser;
  previewStyle?: ProfileStyle;
  previewStatusText?: string;
  previewDisplayName?: string;
  previewUsername?: string;
  previewMedia?: ProfileMedia;
  isOwnProfile?: boolean;
  /** Shows the edit controls. By default, on one's own profile. */
  editable?: boolean;
  compact?: boolean;
  /** Shows much of the owner's background picture. Without one, the card ends after its content. */
  tall?: boolean;
  /** The content scrolls inside the corners, over a background that stands still. Limit the height by `cardClassName`. */
  scrolls?: boolean;
  /** What scrolls then. */
  scroller?: Ref<HTMLDivElement>;
  showGallery?: boolean;
  cardClassName?: string;
  onQuickEditStatus?: () => void;
  /** For a close button: see `GlassButton`. */
  topRightSlot?: ReactNode;
  /** The caller's actions. Their styles may mix surfaces from `--card-base`, the colour under the card's background. */
  children?: ReactNode;
}
