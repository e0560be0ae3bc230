/*
 * Renders a small page with the real recorder and players for voice and video notes, on the
 * browser's real session. The test reaches that session through `window`, and whatever room it
 * opens there appears here through the session state. A recorded note goes out through
 * `sendMedia`, and the notes in the open room's messages are drawn as players.
 */
import '../../../src/widgets/look/scale.css';
import '../../../src/widgets/look/ground.css';
import '../../../src/settings/themes/themes.css';
import { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import type { Message } from '../../../protocol/records';
import { browserSession } from '../../../src/core/session/assembly/browserSession';
import { installServerUrlFetchInterceptor } from '../../../src/core/session/browserEnvironment';
import { CircleRecorderModal } from '../../../src/widgets/messages/recorder/CircleRecorderModal';
import type { NoteMode } from '../../../src/widgets/messages/recorder/recordedNote';
import { GlobalVoiceMiniPlayer } from '../../../src/widgets/messages/voice/GlobalVoiceMiniPlayer';
import { VideoNoteBubble } from '../../../src/widgets/messages/voice/VideoNoteBubble';
import { VoiceNotePlayer } from '../../../src/widgets/messages/voice/VoiceNotePlayer';
import { SessionProvider, useSession, useSessionState } from '../../../src/widgets/session/SessionProvider';

/** A conversation that knows nothing but notes. The test signs in and opens the room by itself. */
function Screen() {
  const session = useSession();
  const open = useSessionState((state) => state.open);
  // Null while the recorder is closed; otherwise it also says which kind of note to record.
  const [mode, setMode] = useState<NoteMode | null>(null);
  const send = (recording: Blob, duration: number, type: NoteMode) => {
    // Closes the recorder at once, without waiting for the note to be sent.
    setMode(null);
    void session.sendMedia(open?.roomId ?? '', { file: recording, fileName: 'note.webm', type, duration });
  };
  return (
    <>
      <GlobalVoiceMiniPlayer />
      <button type="button" onClick={() => setMode('voice')}>
        Голос
      </button>
      <button type="button" onClick={() => setMode('video_note')}>
        Кружочек
      </button>
      {open?.messages.map((message) => (
        <Note key={message.id} message={message} />
      ))}
      {mode && <CircleRecorderModal mode={mode} onClose={() => setMode(null)} onSend={send} />}
    </>
  );
}

/**
 * Holds the message's file open for as long as it is mounted, and draws nothing until the file's
 * address is known.
 */
function Note({ message }: { message: Message }) {
  const session = useSession();
  const isOwn = useSessionState(({ user }) => user?.id === message.senderId);
  const [fileUrl, setFileUrl] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: the file of a message never changes
  useEffect(() => {
    const opened = session.openFile(message);
    void opened.then(({ url }) => setFileUrl(url));
    // Waits for the same promise, so a note that disappears while its file is still opening gives
    // the lease back too.
    return () => void opened.then((lease) => lease.release());
  }, [session, message.id]);

  // As in the messenger, a note can be played once its file is here.
  if (!fileUrl) return null;
  const { duration, isRead, isListened } = message;
  const shared = { fileUrl, isOwn };
  // Both players share this: the voice player calls it as `onHeard`, the video bubble as `onPlay`.
  const markHeard = () => session.markMessageListened(message.id, message.roomId);
  // Anything other than `voice` is drawn as a video note, so the room should hold no other
  // messages.
  return message.type === 'voice' ? (
    <VoiceNotePlayer
      {...shared}
      message={message}
      playbackContext={`chat:${message.roomId}`}
      roomName=""
      onHeard={markHeard}
    />
  ) : (
    <VideoNoteBubble
      {...shared}
      duration={duration}
      isRead={isRead}
      isListened={isListened}
      timeStr=""
      onPlay={markHeard}
    />
  );
}

// Comes before the session is put on `window`, so it is in place before the test can make a
// request through it.
installServerUrlFetchInterceptor();
Object.assign(window, { session: browserSession });
const place = document.getElementById('root');
// Without the root element nothing is drawn, but the session is still within the test's reach.
if (place)
  createRoot(place).render(
    <SessionProvider session={browserSession}>
      <Screen />
    </SessionProvider>,
  );
