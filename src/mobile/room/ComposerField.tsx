import type { MouseEvent } from 'react';
import { flushSync } from 'react-dom';
import { useStore } from 'zustand';
import type { Conversation } from '../../chat/conversation';
import { useComposerField } from '../../chat/ui/composer/useComposerField';
import css from './ComposerField.module.css';

interface ComposerFieldProps {
  conversation: Conversation;
  /** While the emojis show, they stand in the keyboard's place. */
  hasKeyboard: boolean;
  /** The person touches the field to type again. */
  onWantKeyboard: () => void;
}

/** A component of its own, so that typing doesn't render the buttons beside it. */
export function ComposerField({ conversation, hasKeyboard, onWantKeyboard }: ComposerFieldProps) {
  const placeholder = useStore(conversation.composer.store, ({ edited, replyTo }) => {
    if (edited) return 'Изменить сообщение...';
    return replyTo ? 'Ваш ответ...' : 'Сообщение...';
  });
  const field = useComposerField(conversation, placeholder);
  const bringKeyboard = ({ currentTarget }: MouseEvent<HTMLTextAreaElement>) => {
    if (hasKeyboard) return;
    flushSync(onWantKeyboard);
    // Phones read `inputMode` only when the field gets the focus.
    currentTarget.blur();
    currentTarget.focus();
  };

  return (
    <textarea
      {...field}
      className={css.field}
      autoComplete="off"
      autoCorrect="on"
      autoCapitalize="sentences"
      spellCheck
      enterKeyHint={field.enterKeyHint ?? 'enter'}
      inputMode={hasKeyboard ? undefined : 'none'}
      onClick={bringKeyboard}
    />
  );
}
