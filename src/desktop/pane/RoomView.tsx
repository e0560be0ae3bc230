import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { Room } from '../../../protocol/records';
import { useVoice } from '../../calls/session/useVoice';
import { PinnedBanner } from '../../chat/ui/bars/PinnedBanner';
import { ReconnectingBanner } from '../../chat/ui/bars/ReconnectingBanner';
import { useConversation } from '../../chat/ui/useChat';
import { ChatBackgroundLayer } from '../../settings/chatBackground/ChatBackgroundLayer';
import { useChatBackground } from '../../settings/chatBackground/useChatBackground';
import { lazyComponent, useLazyComponent } from '../../widgets/kit/lazyComponent';
import { useFileDrop } from '../../widgets/kit/useFileDrop';
import { useSession } from '../../widgets/session/SessionProvider';
import { CallBanners } from '../call/CallBanners';
import { SwitchCallPrompt } from '../call/SwitchCallPrompt';
import { VoiceRoomView } from '../call/VoiceRoomView';
import { useFrame, useNavigation } from '../frame';
import { showsCallView } from '../navigation';
import { ChatBody } from '../room/ChatBody';
import { AllUploads } from '../room/composer/AllUploads';
import type { PanePlace } from './ChatPane';
import { DropOverlay } from './DropOverlay';
import { RoomHeader } from './RoomHeader';
import { RoomSearch } from './RoomSearch';
import css from './RoomView.module.css';

const roomInfoDrawer = lazyComponent(async () => (await import('../info/RoomInfoDrawer')).RoomInfoDrawer);

/** The open room: header and banners over its chat or its call. The pane mounts a new one for every room. */
export function RoomView({ room, isAlone, isShown }: PanePlace & { room: Room }) {
  const session = useSession();
  const { go } = useFrame();
  const conversation = useConversation(room.id);
  const callRoomId = useVoice((state) => state.roomId);
  const isCallViewShown = useNavigation((state) => showsCallView(state, room, callRoomId));
  const timesOpened = useNavigation((state) => state.timesOpened);
  const drawerOpen = useNavigation((state) => state.drawerOpen);
  const closeDrawer = () => go({ kind: 'closeDrawer' });
  const Drawer = useLazyComponent(roomInfoDrawer, drawerOpen, closeDrawer);
  const { chatBgUrl, settings } = useChatBackground();
  const hasChat = room.type !== 'voice';
  const isChatInFront = hasChat && !isCallViewShown;
  const view = useRef<HTMLElement>(null);
  const drop = useFileDrop(isChatInFront, (files) => {
    conversation.transfers.stageAttachments(files);
    takeFocus(view.current, true);
  });

  // A voice channel has no chat to return to, so its call view hides nothing.
  const isHidden = !isShown || (hasChat && isCallViewShown);
  useLayoutEffect(() => session.setOpenRoomHidden(isHidden), [session, isHidden]);

  const goToFront = useEffectEvent(() => {
    if (isShown) takeFocus(view.current, isChatInFront);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: choosing the open room again brings the focus back too
  useEffect(() => goToFront(), [isShown, timesOpened]);
  // A call may end at any moment: whoever is busy elsewhere keeps the focus.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the call or the chat has taken the other's place
  useEffect(() => {
    if (document.activeElement === document.body || document.activeElement?.closest('[inert]')) goToFront();
  }, [isChatInFront]);

  return (
    <section
      ref={view}
      tabIndex={-1}
      aria-label={room.displayName}
      className={css.view}
      data-qel-has-chat-bg={isChatInFront && chatBgUrl ? 'true' : undefined}
      {...drop.handlers}
    >
      {isChatInFront && <ChatBackgroundLayer chatBgUrl={chatBgUrl} settings={settings} />}
      <div className={css.top} data-over-call={isCallViewShown || undefined}>
        <RoomHeader room={room} search={conversation.search} hasBack={isAlone} isChatInFront={isChatInFront} />
        <ReconnectingBanner />
        <CallBanners room={room} isCallViewShown={isCallViewShown} />
        {isChatInFront && (
          <div className={css.pinned}>
            <PinnedBanner
              conversation={conversation}
              marker="data-qel-pinned-banner"
              unpinMarker="data-qel-unpin-btn"
            />
          </div>
        )}
        {hasChat && isShown && (
          <RoomSearch
            search={conversation.search}
            isChatInFront={isChatInFront}
            onClosed={() => takeFocus(view.current, true)}
          />
        )}
      </div>
      <div className={css.contents}>
        {hasChat && (
          <div inert={isCallViewShown}>
            <ChatBody room={room} conversation={conversation} />
          </div>
        )}
        {!isChatInFront && (
          <div>{isCallViewShown ? <VoiceRoomView room={room} /> : <SwitchCallPrompt room={room} />}</div>
        )}
      </div>
      {!isChatInFront && <AllUploads isAlone />}
      {drop.isOver && <DropOverlay />}
      {Drawer && <Drawer room={room} conversation={conversation} onClose={closeDrawer} />}
    </section>
  );
}

/** Moves the focus to what has come to the front, unless the user is busy in a dialog or in another field. */
function takeFocus(view: HTMLElement | null, isChatInFront: boolean): void {
  const focused = document.activeElement;
  if (focused?.closest('[aria-modal=true], input') && !focused.closest('[inert]')) return;
  // On a touch screen the composer would open the keyboard over the messages.
  const wantsComposer = isChatInFront && !matchMedia('(pointer: coarse)').matches;
  const composer = wantsComposer ? view?.querySelector('textarea') : null;
  (composer ?? view)?.focus({ preventScroll: true });
}
