/*
 * Stands in for the panel's caller in browser tests and keeps the drafts in React state, so that
 * an edit comes back to the panel as new props. The name, status, style and slots given by a test
 * are only first values. Its other props go over the defaults set here, but the drafts and their
 * setters come last and can't be replaced.
 */
import { useEffect, useState } from 'react';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { sessionWithSamples } from '../../card/testing/SampleCard';
import { DEFAULT_PROFILE_STYLE, type ProfileStyle } from '../../style/profileStyle';
import type { ProfileMedia } from '../../style/slots';
import type { ProfileCustomizerPanelProps } from '../customiserProps';
import { ProfileCustomizerPanel } from '../ProfileCustomizerPanel';

const ignore = () => undefined;

/**
 * The owner has no pictures, so what stands on the board comes from the given slots.
 */
export const OWNER = {
  displayName: 'Имя',
  username: 'name',
  avatarUrl: '',
  bannerUrl: '',
  bgUrl: '',
  profileMedia: [],
};

/** One letter for each slot, a dot for an empty one. */
export const picturesOf = (letters: string) =>
  [...letters].map((letter) => (letter === '.' ? '' : `/uploads/${letter}.png`));

/**
 * What a test can read back after an edit.
 */
export interface Drafts {
  name: string;
  status: string;
  style: ProfileStyle;
  slots: ProfileMedia;
}

export interface CustomiserWithDraftsProps extends Partial<ProfileCustomizerPanelProps> {
  onDrafts?: (drafts: Drafts) => void;
}

/** The least that a caller does: it holds the drafts. The given ones are its first values. */
export function CustomiserWithDrafts({ onDrafts, ...given }: CustomiserWithDraftsProps) {
  const [name, setName] = useState(given.draftDisplayName ?? OWNER.displayName);
  const [username, setUsername] = useState(OWNER.username);
  const [status, setStatus] = useState(given.draftStatusText ?? '');
  const [style, setStyle] = useState(given.draftStyle ?? DEFAULT_PROFILE_STYLE);
  const [slots, setSlots] = useState(given.draftSlots ?? []);
  // Without a list of dependencies it runs after each render, so the latest report matches what is
  // on the screen, though the same drafts may be reported twice.
  useEffect(() => onDrafts?.({ name, status, style, slots }));

  return (
    <SessionProvider session={sessionWithSamples}>
      <ProfileCustomizerPanel
        user={OWNER}
        onApplyPanoramaFiles={async () => undefined}
        onSave={ignore}
        onCancel={ignore}
        {...given}
        draftDisplayName={name}
        draftUsername={username}
        draftStatusText={status}
        draftStyle={style}
        draftSlots={slots}
        onChangeDisplayName={setName}
        onChangeUsername={setUsername}
        onChangeStatusText={setStatus}
        onChangeStyle={setStyle}
        onChangeSlots={setSlots}
      />
    </SessionProvider>
  );
}
