import { useLayoutEffect } from 'react';
import { useVoice } from '../../../calls/session/useVoice';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import type { VoiceBotSession } from '../session/VoiceBotSession';
import { voiceBot } from '../session/voiceBot';
import { VoiceBotPanel } from './VoiceBotPanel';

interface CallBotPanelProps {
  roomId: string;
  compact?: boolean;
  onClose?: () => void;
}

/** The panel of a room's bot, bound to the page's call and bot session. */
export function CallBotPanel({ roomId, compact, onClose }: CallBotPanelProps) {
  const botSession = useVoiceBotSession(roomId);
  const joined = useVoice((call) => call.joined && call.roomId === roomId);
  const muted = useVoice((call) => call.muted);
  const isDev = useSessionState(({ user }) => user?.isDev);
  return <VoiceBotPanel {...{ botSession, roomId, joined, muted, isDev, compact, onClose }} />;
}

/** Outside of a call, the session follows this room for as long as the component is shown. */
function useVoiceBotSession(roomId: string): VoiceBotSession {
  useLayoutEffect(() => voiceBot.showPanel(roomId), [roomId]);
  return voiceBot;
}
