/*
 * Shows the room's chat: a log of messages and the form for writing one. The messages and the
 * draft both live in the party store, and each part subscribes to what it needs, so the draft is
 * read by the form alone and typing does not involve the list. Sending goes through watchParty,
 * and a new message appears once the store's chat holds it.
 */
import { Send } from 'lucide-react';
import { type FormEvent, memo, useLayoutEffect, useRef } from 'react';
import { MAX_PARTY_CHAT_TEXT, type WatchPartyChatMessage } from '../../../../../protocol/media/party';
import { TextField } from '../../../../widgets/fields/TextField';
import { LongText } from '../../../../widgets/format/LongText';
import { OneLine } from '../../../../widgets/format/OneLine';
import { formatClockTime } from '../../../../widgets/format/times';
import { classes } from '../../../../widgets/kit/classes';
import { IconButton } from '../../../../widgets/kit/IconButton';
import { useParty } from '../../useParty';
import { watchParty } from '../../watchParty';
import css from './PartyChat.module.css';

export function PartyChat({ compact }: { compact: boolean }) {
  const lines = useParty((state) => state.chat);
  const userId = useParty((state) => state.userId);
  const list = useRef<HTMLDivElement>(null);
  // Not the count, which stops growing once the oldest lines are dropped.
  const lastId = lines.at(-1)?.id;

  // Runs before the browser paints, so a new last line and the scroll position change together.
  // Any new last id resets the scroll, also when the reader had scrolled elsewhere; a change that
  // leaves the last line in place does not. An empty chat has no id and is left alone.
  useLayoutEffect(() => {
    if (lastId) list.current?.scrollTo({ top: 0 });
  }, [lastId]);

  return (
    <section className={classes(css.chat, compact && css.compact)} data-qel-wp-chat="true">
      <h2>Чат комнаты</h2>
      <div ref={list} className={css.list} role="log" aria-label="Чат комнаты">
        {lines.length === 0 && <p className={css.empty}>Сообщений пока нет — напишите что-нибудь!</p>}
        <div className={css.lines}>
          {lines.map((line) => (
            <ChatLine key={line.id} line={line} isOwn={line.senderId === userId} />
          ))}
        </div>
      </div>
      <ChatForm />
    </section>
  );
}

/**
 * Memoised so that a new message does not redraw the lines before it, as long as their message
 * objects stay the same. A line replaced by a new object is drawn again.
 */
const ChatLine = memo(function ChatLine({ line, isOwn }: { line: WatchPartyChatMessage; isOwn: boolean }) {
  const text = (
    <p dir="auto">
      <LongText text={line.text} />
    </p>
  );
  // System lines stop here, so they show neither a sender nor a time, and isOwn has no effect on
  // them.
  if (line.kind === 'system') return <div className={css.system}>{text}</div>;
  return (
    <div className={isOwn ? css.outgoing : css.incoming}>
      <header>
        <OneLine text={line.senderDisplayName || line.senderUsername} />
        <time>{formatClockTime(line.createdAt)}</time>
      </header>
      {text}
    </div>
  );
});

/**
 * The draft is kept in the store and not in the component, so it outlives the form being
 * unmounted, and sendPartyChat can be called without the text.
 */
function ChatForm() {
  const text = useParty((state) => state.chatText);
  const send = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    void watchParty.sendPartyChat();
  };

  return (
    <form onSubmit={send}>
      <TextField
        dir="auto"
        value={text}
        onChange={(chatText) => watchParty.setView({ chatText })}
        maxLength={MAX_PARTY_CHAT_TEXT}
        autoCapitalize="sentences"
        autoCorrect="on"
        autoComplete="off"
        enterKeyHint="send"
        placeholder="Сообщение..."
        aria-label="Сообщение в чат комнаты"
        data-qel-wp-chat-input="true"
        suffix={
          <IconButton
            type="submit"
            icon={Send}
            label="Отправить"
            look={text.trim() ? 'main' : 'bare'}
            data-qel-wp-chat-send="true"
            onMouseDown={(event) => event.preventDefault()} // the field keeps the focus, and a phone its keyboard
          />
        }
      />
    </form>
  );
}
