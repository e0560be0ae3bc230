/*
 * Gallery states of the emoji grid, in its compact and its wide form. Each picker has its own
 * session with a storage in memory, and appends the chosen emojis to a text below the grid.
 */
import { useState } from 'react';
import { showStates } from '../gallery/states';
import { SessionProvider } from '../session/SessionProvider';
import { standInSession } from '../testing/standInSession';
import { EmojiGrid } from './EmojiGrid';

function Picker({ compact = false }) {
  const [text, setText] = useState('');
  // Built in a state initialiser so that the session and its stored emojis outlive the re-render
  // that follows each choice.
  const [session] = useState(() => {
    const stored = new Map<string, string>();
    const storage = {
      getItem: (name: string) => stored.get(name) ?? null,
      setItem: (name: string, value: string) => stored.set(name, value),
    };
    const { environment } = standInSession();
    return standInSession({}, { environment: { ...environment, storage } as unknown as typeof environment });
  });
  return (
    <SessionProvider session={session}>
      <div style={{ maxWidth: 374, background: 'var(--qel-surface-card)', borderRadius: 'var(--qel-radius-l)' }}>
        <EmojiGrid compact={compact} onSelectEmoji={(emoji) => setText(text + emoji)} />
        <p style={{ minHeight: 20, padding: 12 }}>{text}</p>
      </div>
    </SessionProvider>
  );
}

export default showStates('Смайлики', {
  Телефон: () => <Picker compact />,
  'Большой экран': () => <Picker />,
});
