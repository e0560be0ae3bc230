import { useStore } from 'zustand';
import type { Conversation } from '../../chat/conversation';
import { useComposerField } from '../../chat/useComposerField';
import css from './ComposerField.module.css';

interface ComposerFieldProps {
  conversation: Conversation;
  /** Without it the field takes the focus and the emojis keep the keyboard's place. */
  hasKeyboard: boolean;
  onTouch: () => void;
}

/** Apart from the buttons beside it: a typed letter draws only this. */
export function ComposerField({ conversation, hasKeyboard, onTouch }: ComposerFieldProps) {
  const field = useComposerField(conversation);
  const placeholder = useStore(conversation.composer.store, ({ edited, replyTo }) => {
    if (edited) return 'Изменить сообщение...';
    return replyTo ? 'Ваш ответ...' : 'Сообщение...';
  });
  return (
    <textarea
      {...field}
      className={css.field}
      placeholder={placeholder}
      aria-label="Сообщение"
      autoComplete="off"
      autoCorrect="on"
      autoCapitalize="sentences"
      spellCheck
      enterKeyHint="enter"
      inputMode={hasKeyboard ? undefined : 'none'}
      onPointerDown={onTouch}
    />
  );
}
