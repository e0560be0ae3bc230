/*
 * Builds the page around one frame, which holds the navigation and reaches everything below
 * through `FrameProvider`. Effects tie the calls, the voice bot and the window events to the time
 * the page is mounted. The profile and the confirmation stand beside the columns and open when the
 * frame's state asks for them.
 */
import { useEffect, useState } from 'react';
import { watchForVoiceBot } from '../bots/voice/onDemand';
import { announceCalls } from '../calls/session/incomingCalls';
import { prepareCalls, voice } from '../calls/session/voice';
import { usePreloadStickerPacks } from '../chat/ui/composer/EmojiAndStickers';
import { usePartyInvitations } from '../media/party/usePartyStatus';
import { lazyComponent, useLazyComponent } from '../widgets/kit/lazyComponent';
import { useSession } from '../widgets/session/SessionProvider';
import { Columns } from './Columns';
import { Confirmation } from './Confirmation';
import { FocusRescue } from './FocusRescue';
import { createFrame, FrameProvider, useFrame, useNavigation } from './frame';
import { MiniBanners } from './MiniBanners';
import { useWindowEvents } from './useWindowEvents';

const profileModal = lazyComponent(
  async () => (await import('./profile/DesktopUserProfileModal')).DesktopUserProfileModal,
);

/** What somebody who is signed in sees. The frame ends with it, so the next person finds nothing open. */
export function Messenger() {
  const session = useSession();
  // Created in the initializer, so the same frame survives each redraw and the effects that depend
  // on it don't start over.
  const [frame] = useState(() => createFrame(session, voice));

  useEffect(() => frame.follow(), [frame]);
  useEffect(prepareCalls, []);
  useEffect(watchForVoiceBot, []);
  // Calls are answered through this frame, so a new session or frame needs a new announcer.
  useEffect(() => announceCalls(session, frame.answerCall), [session, frame]);
  usePreloadStickerPacks();
  usePartyInvitations();
  useWindowEvents(frame);

  return (
    <FrameProvider frame={frame}>
      <MiniBanners>
        <Columns />
      </MiniBanners>
      <UserProfile />
      <Confirmation />
      <FocusRescue />
    </FrameProvider>
  );
}

function UserProfile() {
  const { go } = useFrame();
  const user = useNavigation((state) => state.profileUser);
  const close = () => go({ kind: 'hideUser' });
  const Modal = useLazyComponent(profileModal, user !== null, close);
  // The key gives each person a fresh modal, without state left from the profile before. Nothing
  // shows until `Modal` has loaded.
  return user && Modal && <Modal key={user.id} user={user} onClose={close} />;
}
