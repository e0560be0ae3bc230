/*
 * Shows the bar, voice notes and round notes in the states they can have, side by side in a
 * gallery. `Notes` builds a session with sample messages and renders a player for each, while
 * `Circle` makes its film after mounting. All examples share the one `globalVoicePlayer`, so a
 * note started in one of them concerns the bars in the first.
 */
import { type ReactNode, useEffect, useId, useState } from 'react';
import type { Message } from '../../../../protocol/records';
import { Bubble } from '../../gallery/Bubble';
import { showStates } from '../../gallery/states';
import { SessionProvider } from '../../session/SessionProvider';
import { sampleCircle } from '../../testing/sampleCircle';
import { sampleNotes } from '../../testing/sampleNotes';
import { GlobalVoiceMiniPlayer } from './GlobalVoiceMiniPlayer';
import { globalVoicePlayer } from './globalVoicePlayer';
import { VideoNoteBubble } from './VideoNoteBubble';
import { VoiceNotePlayer } from './VoiceNotePlayer';
import { listVoiceNotes } from './voiceQueue';

/**
 * Constant, so the style object stays the same between renders.
 */
const column = { display: 'grid', gap: 8 } as const;

interface NotesProps {
  notes: Partial<Message>[];
  isOwn?: boolean;
  roomName?: string;
  /**
   * Wraps each note. The player is marked as outgoing only for own notes in the default `Bubble`,
   * not in another frame.
   */
  frame?: (props: { isOwn: boolean; children: ReactNode }) => ReactNode;
}

/**
 * `frame` is renamed because JSX takes a lowercase tag for an HTML element.
 */
function Notes({ notes, isOwn = false, roomName = 'Ладога, июль', frame: Frame = Bubble }: NotesProps) {
  // Differs for each example on the page, which keeps their playback contexts apart.
  const roomId = useId();
  const context = `chat:${roomId}`;
  // The initializer runs once per mount, so ticking the box doesn't replace the session or its
  // messages.
  const [{ messages, session, urlOf }] = useState(() => sampleNotes(notes, {}, roomId));
  // Unticking the box unmounts the players but not the session, as when a chat is left while a
  // note plays.
  const [isOpen, setOpen] = useState(true);
  const queue = () =>
    globalVoicePlayer.setQueue('chat:room', listVoiceNotes(session, { kind: 'chat', roomId, roomName, messages }));
  return (
    <SessionProvider session={session}>
      <div style={column}>
        {isOpen &&
          messages.map((message) => (
            <Frame key={message.id} isOwn={isOwn}>
              <VoiceNotePlayer
                message={message}
                playbackContext={context}
                fileUrl={urlOf(message)}
                roomName={roomName}
                isOwn={isOwn}
                isOutgoing={isOwn && Frame === Bubble}
                onPlay={queue}
              />
            </Frame>
          ))}
        <label>
          <input type="checkbox" checked={isOpen} onChange={() => setOpen(!isOpen)} /> Чат открыт
        </label>
      </div>
    </SessionProvider>
  );
}

/**
 * Takes no notice of `isOwn`: own and other people's notes get the same card.
 */
function HistoryCard({ children }: { children: ReactNode }) {
  return (
    <div style={{ padding: '12px 16px', borderRadius: 18, background: 'var(--qel-surface-card)' }}>{children}</div>
  );
}

function Circle({ isOwn = false, isSeen = false, duration = 2 }) {
  const [url, setUrl] = useState('');
  // The address is empty until the film is ready, so the bubble is first drawn without one. `void`
  // keeps the promise from being returned to React, which expects a cleanup function or nothing.
  useEffect(() => void sampleCircle().then((film) => setUrl(URL.createObjectURL(film))), []);
  return (
    <VideoNoteBubble
      fileUrl={url}
      duration={duration}
      timeStr="09:12"
      isOwn={isOwn}
      isRead={isSeen}
      isListened={isSeen}
    />
  );
}

/**
 * Serves as both sender and room name, to show how the layout copes when neither fits.
 */
const long = 'Александра Вишневская-Преображенская из параллельного класса';

export default showStates('Голосовые и кружочки', {
  'Играет дальше': () => (
    <div style={{ margin: '0 -16px' }}>
      <GlobalVoiceMiniPlayer compact onJumpToRoom={() => undefined} />
      <GlobalVoiceMiniPlayer />
    </div>
  ),
  Чужие: () => <Notes notes={[{ duration: 16 }, { duration: 3, isListened: true }]} />,
  Свои: () => <Notes isOwn notes={[{ duration: 75, isListened: true }, { duration: 5 }]} />,
  'Длинное имя, длины нет': () => <Notes notes={[{ senderDisplayName: long, duration: 0 }]} roomName={long} />,
  'В истории чата': () => <Notes isOwn notes={[{ duration: 24, isListened: true }]} frame={HistoryCard} />,
  Кружочек: () => <Circle />,
  'Свой кружочек': () => <Circle isOwn isSeen />,
  'Кружочек без файла': () => <Circle duration={0} isOwn />,
});
