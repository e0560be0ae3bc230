/*
 * Keeps what each bot has read and said as sealed lines, and gives the newest back for prompts. A
 * line is tied to its message, so it is stored only while that message still stands as it was
 * read. Forgetting one message leaves the rest alone; clearing the memory or dropping lines of
 * earlier keys also empties the topic and raises generation, which ends work that had begun with
 * the old lines.
 */
import type { WireMessage } from '../../../protocol/records';
import type { Server } from '../../base/context';
import { type DialogueLine, shorten } from '../dialogue';

const MAX_REMEMBERED = 200;
const MAX_LINE_LENGTH = 2000;

/** Null for a message that has been deleted or edited meanwhile. */
export function remember(server: Server, botId: string, message: WireMessage, text: string): DialogueLine | null {
  const { database, vault } = server;
  const line = { senderName: message.senderDisplayName, text: shorten(text, MAX_LINE_LENGTH) };
  // Selecting from messages makes the check and the insert one step. If the text was edited while
  // a voice note was being recognised or a key derived, no row matches and nothing is stored.
  // REPLACE keeps one row when a message is remembered twice.
  const isStored = database.run(
    'INSERT OR REPLACE INTO botMemory SELECT id, ?, createdAt, ? FROM messages WHERE id = ? AND text = ?',
    botId,
    vault.seal(JSON.stringify(line)),
    message.id,
    message.text,
  );
  // Skips the newest 200 and deletes the rest; SQLite reads a LIMIT of -1 as no limit, which
  // OFFSET needs beside it.
  database.run(
    `DELETE FROM botMemory WHERE rowid IN
       (SELECT rowid FROM botMemory WHERE botId = ? ORDER BY createdAt DESC LIMIT -1 OFFSET ${MAX_REMEMBERED})`,
    botId,
  );
  return isStored ? line : null;
}

/** The newest lines that together have at most `length` characters, oldest first. */
export function recall({ database, vault }: Server, botId: string, length: number): DialogueLine[] {
  const sql = 'SELECT sealedLine FROM botMemory WHERE botId = ? ORDER BY createdAt DESC';
  const lines: DialogueLine[] = [];
  let left = length;
  for (const { sealedLine } of database.all<{ sealedLine: string }>(sql, botId)) {
    const json = vault.open(sealedLine);
    // Counts the whole JSON, names and quotes included. It stops at the first line that doesn't
    // fit instead of looking for a shorter one, so the talk has no gaps: with 4000 left, two lines
    // of 2100 give only the newer.
    if (!json || json.length > left) break;
    left -= json.length;
    lines.unshift(JSON.parse(json));
  }
  return lines;
}

export function countRemembered({ database }: Server, botId: string): number {
  return database.get<{ count: number }>('SELECT count(*) AS count FROM botMemory WHERE botId = ?', botId)?.count ?? 0;
}

/** Whether the bot remembered it. */
export function forgetMessage({ database }: Server, botId: string, messageId: string): boolean {
  return database.run('DELETE FROM botMemory WHERE messageId = ? AND botId = ?', messageId, botId) > 0;
}

export function clearMemory(server: Server, botId: string): void {
  // Together, so that no answer can begin from an empty memory with the old topic and generation.
  server.database.transaction(() => {
    server.database.run('DELETE FROM botMemory WHERE botId = ?', botId);
    dropTopicAndWork(server, botId);
  });
}

/** Newcomers get only the room's current key. What it doesn't open, they must not hear from a bot either. */
export function forgetEarlierKeys(server: Server, botId: string, keyEpoch: number): void {
  // With keyEpoch 2, lines from messages of epoch 1 go and those of epoch 2 stay.
  const forgotten = server.database.run(
    'DELETE FROM botMemory WHERE botId = ? AND (SELECT keyEpoch FROM messages WHERE id = messageId) < ?',
    botId,
    keyEpoch,
  );
  // If nothing was forgotten, as when somebody joins under an unchanged key, the topic and an
  // answer under way may stay.
  if (forgotten > 0) dropTopicAndWork(server, botId);
}

/**
 * The topic sums up lines that are gone now, so it goes with them.
 */
function dropTopicAndWork({ database }: Server, botId: string): void {
  database.run(
    `UPDATE roomBots SET sealedTopic = '', messagesSinceTopic = 0, generation = generation + 1 WHERE id = ?`,
    botId,
  );
}
