import {
  type ChangeEvent,
  type ClipboardEvent,
  type CSSProperties,
  type KeyboardEvent,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import { useStore } from 'zustand';
import { uprightWidth } from '../../../core/layoutChoice';
import { readLayoutFacts } from '../../../core/native/layoutFacts';
import { fontFor } from '../../../widgets/format/fold';
import { takeFiles } from '../../../widgets/kit/useFileDrop';
import { focusWhenReachable } from '../../../widgets/panels/focusTrap';
import type { Conversation } from '../../conversation';
import { useChat } from '../useChat';

/** The properties to spread on the composer's `<textarea>`. */
export function useComposerField({ composer, transfers }: Conversation, placeholder: string) {
  const { fieldPx, enterSendsAbovePx } = useChat().getPolicy();
  const ref = useRef<HTMLTextAreaElement>(null);
  const text = useStore(composer.store, (state) => state.text);
  const isCaption = useStore(composer.store, (state) => state.filesToSend > 0);
  const focusRequests = useStore(composer.store, (state) => state.focusRequests);
  const requestsAtMount = useRef(focusRequests);

  useEffect(() => {
    // The sheet in which somebody chose to answer may still be open.
    if (focusRequests !== requestsAtMount.current) focusWhenReachable(ref.current);
  }, [focusRequests]);

  useLayoutEffect(() => {
    if (ref.current && !growsByItself) autosizeComposer(ref.current, text);
  }, [text]);

  // Browsers put the caret before a text that a field begins with. A draft is continued at its end.
  useLayoutEffect(() => {
    const field = ref.current;
    field?.setSelectionRange(field.value.length, field.value.length);
    field?.scrollTo(0, field.scrollHeight);
  }, []);

  // What could not be sent comes back in front of what is being typed. The caret stays where it is in that.
  useLayoutEffect(
    () =>
      composer.store.subscribe(({ text: next }) => {
        const field = ref.current;
        if (!field || next === field.value || !next.endsWith(field.value)) return;
        const added = next.length - field.value.length;
        const caret = [field.selectionStart + added, field.selectionEnd + added] as const;
        field.value = next;
        field.setSelectionRange(...caret);
      }),
    [composer],
  );

  const onComposerChange = (event: ChangeEvent<HTMLTextAreaElement>) => composer.setText(event.currentTarget.value);
  const submitOnEnter = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const breaksLine = uprightWidth(readLayoutFacts(false)) <= enterSendsAbovePx && !isCaption;
    if (!isSubmitKey(event) || breaksLine) return;
    event.preventDefault();
    const { form } = event.currentTarget;
    // Through the form, like the send button: its handler may close a panel too.
    if (form) form.requestSubmit();
    else composer.submitComposer();
  };
  const onComposerPaste = (event: ClipboardEvent) => {
    if (event.clipboardData.files.length === 0) return;
    if (!hasOwnText(event.clipboardData)) event.preventDefault();
    transfers.stageAttachments(takeFiles(event.clipboardData));
  };

  return {
    ref,
    value: text,
    placeholder: isCaption ? 'Подпись...' : placeholder,
    'aria-label': isCaption ? 'Подпись' : 'Сообщение',
    enterKeyHint: isCaption ? ('send' as const) : undefined,
    rows: 1,
    dir: 'auto',
    style: {
      fieldSizing: 'content',
      minHeight: fieldPx.min,
      // A turned phone with an open keyboard has room for few lines.
      maxHeight: `min(${fieldPx.max}px, 40dvh)`,
      fontFamily: fontFor(text),
    } as CSSProperties,
    onChange: onComposerChange,
    onKeyDown: submitOnEnter,
    onPaste: onComposerPaste,
  };
}

/** File managers also put the names or paths of copied files on the clipboard; those don't count as text. */
function hasOwnText(clipboard: DataTransfer): boolean {
  const names = new Set([...clipboard.files].map(({ name }) => name));
  const lines = clipboard
    .getData('text/plain')
    .split('\n')
    .map((line) => line.trim());
  return lines.some((line) => line !== '' && !names.has(line.split(/[/\\]/).at(-1) ?? ''));
}

const growsByItself = CSS.supports('field-sizing', 'content');

/** For browsers without `field-sizing`. The minimum and maximum height of the style still apply. */
function autosizeComposer(field: HTMLTextAreaElement, text: string) {
  field.style.height = 'auto';
  if (text) field.style.height = `${field.scrollHeight}px`;
}

/** Enter without Shift, unless it only confirms an input method's composition. */
function isSubmitKey({ key, shiftKey, nativeEvent }: KeyboardEvent): boolean {
  return key === 'Enter' && !shiftKey && !nativeEvent.isComposing && nativeEvent.keyCode !== 229;
}

/** For the press of a button beside the field. If it took the focus, the on-screen keyboard would close. */
export function keepFocus(event: SyntheticEvent) {
  event.preventDefault();
}
