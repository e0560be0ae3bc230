import {
  type ChangeEvent,
  type ClipboardEvent,
  type CSSProperties,
  type KeyboardEvent,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import { useStore } from 'zustand';
import { fontFor } from '../../widgets/format/fold';
import type { Conversation } from '../conversation';
import { useChat } from './useChat';

/** Sheets give the focus back to where it was while they close. */
const AFTER_SHEETS_MS = 60;

/** Everything that makes a `<textarea>` the composer's field: spread it. */
export function useComposerField({ composer, transfers }: Conversation) {
  const { fieldPx, enterSendsAbovePx } = useChat().getPolicy();
  const ref = useRef<HTMLTextAreaElement>(null);
  const text = useStore(composer.store, (state) => state.text);
  const wishes = useStore(composer.store, (state) => state.focusWishes);
  const wishesAtStart = useRef(wishes);

  useEffect(() => {
    if (wishes === wishesAtStart.current) return undefined;
    const focus = () => ref.current?.focus();
    focus();
    const timer = setTimeout(focus, AFTER_SHEETS_MS);
    return () => clearTimeout(timer);
  }, [wishes]);

  useLayoutEffect(() => {
    if (ref.current && !growsByItself) fitHeight(ref.current, text);
  }, [text]);

  return {
    ref,
    value: text,
    rows: 1,
    dir: 'auto',
    style: {
      fieldSizing: 'content',
      minHeight: fieldPx.min,
      maxHeight: fieldPx.max,
      fontFamily: fontFor(text),
    } as CSSProperties,
    onChange: (event: ChangeEvent<HTMLTextAreaElement>) => composer.setText(event.currentTarget.value),
    onKeyDown: (event: KeyboardEvent<HTMLTextAreaElement>) => {
      if (!isSubmitKey(event) || window.innerWidth <= enterSendsAbovePx) return;
      event.preventDefault();
      const { form } = event.currentTarget;
      // As the button does: the screen may have something to close.
      if (form) form.requestSubmit();
      else composer.submit();
    },
    onPaste: (event: ClipboardEvent) => {
      const { files } = event.clipboardData;
      if (files.length === 0) return;
      if (!hasOwnText(event.clipboardData)) event.preventDefault();
      transfers.stage(files);
    },
  };
}

/** A file manager puts the names or paths of copied files beside them: those are no text to paste. */
function hasOwnText(clipboard: DataTransfer): boolean {
  const names = new Set([...clipboard.files].map(({ name }) => name));
  const lines = clipboard
    .getData('text/plain')
    .split('\n')
    .map((line) => line.trim());
  return lines.some((line) => line !== '' && !names.has(line.split(/[/\\]/).at(-1) ?? ''));
}

const growsByItself = CSS.supports('field-sizing', 'content');

/** The style's limits hold here too. */
function fitHeight(field: HTMLTextAreaElement, text: string) {
  field.style.height = 'auto';
  if (text) field.style.height = `${field.scrollHeight}px`;
}

/** Also for the caption's field. Enter that ends a half-composed word is none. */
export function isSubmitKey({ key, shiftKey, nativeEvent }: KeyboardEvent): boolean {
  return key === 'Enter' && !shiftKey && !nativeEvent.isComposing && nativeEvent.keyCode !== 229;
}
