/*
 * The dialog in which a poll is written and sent. The form and the `AbortController` of a running
 * send share one state, and whether that controller is there decides if the dialog is busy.
 * Changes go through `edit`, which also clears the error shown. `submit` first asks `findMissing`,
 * then runs `send` through `attempt`, so that a failure ends up as a line in the dialog.
 */
import { Plus, X } from 'lucide-react';
import { type KeyboardEvent, useId, useRef, useState } from 'react';
import type { PollData } from '../../../../protocol/records';
import { FieldLabel } from '../../fields/FieldLabel';
import { Switch } from '../../fields/Switch';
import { TextField } from '../../fields/TextField';
import { Button } from '../../kit/Button';
import { ErrorLine } from '../../kit/ErrorLine';
import { IconButton } from '../../kit/IconButton';
import { PrimaryBtn } from '../../kit/PrimaryBtn';
import { useAction } from '../../notices/useAction';
import { type Kept, useKeptState } from '../../overlays/keptState';
import { Sheet } from '../../panels/Sheet';
import css from './CreatePollModal.module.css';
import {
  ANSWER_LENGTH,
  buildPoll,
  emptyForm,
  findMissing,
  hasEnoughAnswers,
  MAX_ANSWERS,
  MIN_ANSWERS,
  type PollForm,
  type PollWork,
  QUESTION_LENGTH,
} from './newPoll';

interface CreatePollModalProps {
  /** For whoever wants a half-written poll back that was interrupted by another screen. */
  kept?: Kept<PollWork>;
  onClose: () => void;
  /** Sends the poll. The dialog closes once this is done; when it fails, everything typed stays. */
  onSubmit: (poll: PollData, signal: AbortSignal) => Promise<void>;
}

/** Mounted only while it is open, so that every poll begins empty. */
export function CreatePollModal({ kept, onClose, onSubmit }: CreatePollModalProps) {
  // Both halves are written together, so each write has to pass on the one it does not change:
  // `edit` hands `sending` through, `send` hands `form` through.
  const [{ form, sending }, setWork] = useKeptState<PollWork>(kept, { form: emptyForm, sending: null });
  // What the form lacks, found before anything is sent. It is shown ahead of `failure`, which
  // comes from a send that was tried.
  const [missing, setMissing] = useState<string | null>(null);
  const { error: failure, attempt, clearError } = useAction('inline');
  const error = missing || failure;
  const isSending = sending !== null;
  // Leads to the answer fields, which are looked up by `data-answer` and stand in the order of
  // `answers`.
  const fields = useRef<HTMLDivElement>(null);
  const questionId = useId();
  const { question, answers, isAnonymous, isMultiple } = form;

  // Starts from the `form` of this render, so two calls in a row would not add up: the second
  // would drop what the first changed.
  const edit = (change: Partial<PollForm>) => {
    setWork({ form: { ...form, ...change }, sending });
    setMissing(null);
    clearError();
  };
  const focusAnswer = (index: number) => {
    fields.current?.querySelectorAll<HTMLElement>('[data-answer]')[index]?.focus();
  };
  // The new key is one above the last, not the number of lines. With keys 0, 1, 2 and the middle
  // line removed, the next key is 3; the count would give 2, which is still in use.
  const addAnswer = () => edit({ answers: [...answers, { key: (answers.at(-1)?.key ?? 0) + 1, text: '' }] });
  const removeAnswer = (index: number) => {
    // Comes before the line goes, while the places still match the fields on the screen: focus
    // moves to the line above, or from the first line to the second.
    focusAnswer(index > 0 ? index - 1 : 1);
    edit({ answers: answers.filter((_, place) => place !== index) });
  };

  const send = async () => {
    const controller = new AbortController();
    setWork({ form, sending: controller });
    try {
      await onSubmit(buildPoll(form), controller.signal);
    } finally {
      // Runs after a failure too, so the dialog is no longer busy. The error then goes on to
      // `attempt`, and the closing line below is not reached.
      setWork({ form, sending: null });
    }
    // After an abort `close` has already called `onClose`; a send that ends later must not call it
    // again.
    if (!controller.signal.aborted) onClose();
  };
  const close = () => {
    // Nobody who closes the dialog wants the poll that still waits for a connection.
    sending?.abort();
    onClose();
  };
  const submit = () => {
    // The result is stored even when it is null, which takes away the message of an earlier try.
    const problem = findMissing(form);
    setMissing(problem);
    if (!problem) void attempt(send, 'Не удалось создать опрос');
  };

  const enterQuestion = () => (hasEnoughAnswers(answers) ? submit() : focusAnswer(0));
  // Enter leads down the list and adds a line at its end, up to ten. A new field focuses itself,
  // since its key is above 1; keys 0 and 1 belong to the empty form, where the question has the
  // focus.
  const enterAnswer = (index: number) => {
    if (index < answers.length - 1) focusAnswer(index + 1);
    else if (answers.length < MAX_ANSWERS) addAnswer();
  };

  return (
    <Sheet
      open
      onClose={close}
      title="Новый опрос"
      busy={isSending}
      foot={
        <PrimaryBtn size="large" busy={isSending} onClick={submit}>
          Создать опрос
        </PrimaryBtn>
      }
    >
      <div ref={fields} className={css.form}>
        {error && (
          <div ref={bringIntoView} className={css.error}>
            <ErrorLine>{error}</ErrorLine>
          </div>
        )}
        <FieldLabel htmlFor={questionId}>Вопрос</FieldLabel>
        <TextField
          id={questionId}
          value={question}
          onChange={(text) => edit({ question: text })}
          onKeyDown={onEnter(enterQuestion)}
          placeholder="Задайте вопрос..."
          maxLength={QUESTION_LENGTH}
          readOnly={isSending}
          autoFocus
        />

        <fieldset className={css.answers}>
          <legend>Варианты ответа</legend>
          {answers.map(({ key, text }, index) => (
            <TextField
              key={key}
              value={text}
              onChange={(typed) => edit({ answers: answers.with(index, { key, text: typed }) })}
              onKeyDown={onEnter(() => enterAnswer(index))}
              placeholder={`Вариант ${index + 1}`}
              aria-label={`Вариант ${index + 1}`}
              maxLength={ANSWER_LENGTH}
              readOnly={isSending}
              autoFocus={key > 1}
              data-answer=""
              suffix={
                answers.length > MIN_ANSWERS && (
                  <IconButton
                    icon={X}
                    label="Удалить вариант"
                    disabled={isSending}
                    onClick={() => removeAnswer(index)}
                  />
                )
              }
            />
          ))}
        </fieldset>
        {answers.length < MAX_ANSWERS && (
          <Button look="plain" icon={Plus} disabled={isSending} onClick={addAnswer}>
            Добавить вариант ({answers.length}/{MAX_ANSWERS})
          </Button>
        )}

        <Switch
          checked={isAnonymous}
          onChange={(checked) => edit({ isAnonymous: checked })}
          label="Анонимное голосование"
          hint="Участники не увидят, кто за какой вариант проголосовал"
          disabled={isSending}
        />
        <Switch
          checked={isMultiple}
          onChange={(checked) => edit({ isMultiple: checked })}
          label="Выбор нескольких ответов"
          hint="Позволяет выбрать больше одного варианта"
          disabled={isSending}
        />
      </div>
    </Sheet>
  );
}

/** Ten answers are longer than the screen, and the button stands below them. */
function bringIntoView(element: HTMLElement | null) {
  // React calls this with the element when the error appears and with null when it goes. It has to
  // stay outside the component: a function made anew in each render would be called, and would
  // scroll, each time.
  element?.scrollIntoView({ block: 'nearest' });
}

/** Only a finished word counts: the Enter that ends a text composition belongs to the keyboard. */
function onEnter(run: () => void) {
  return (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    run();
  };
}
