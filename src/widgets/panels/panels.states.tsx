/*
 * Shows sheets, confirm dialogs and toasts in separate states, each listed under a Russian name
 * for `showStates`. Sheets and dialogs start closed: `Opened` holds the flag, draws the button
 * that sets it, and hands the flag and a closing function to the function it gets as its child.
 * The toast states need no flag, as their buttons call `showNotice` and a `Toast` with the policy
 * of that state is rendered beside them.
 */
import { Pencil, Reply, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { showStates } from '../gallery/states';
import { Button } from '../kit/Button';
import { Icon } from '../kit/Icon';
import { PrimaryBtn } from '../kit/PrimaryBtn';
import { showNotice } from '../notices/notices';
import { compactToast, Toast, type ToastPolicy, wideToast } from '../notices/Toast';
import { ConfirmDialog } from './ConfirmDialog';
import { Sheet } from './Sheet';
import { SheetItem } from './SheetItem';

/**
 * The child function is called whether `open` is true or not, so a panel stays mounted and is told
 * to close through its prop instead of being taken out of the tree.
 */
function Opened({ children }: { children: (open: boolean, close: () => void) => ReactNode }) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button onClick={() => setOpen(true)}>Открыть</Button>
      {children(open, () => setOpen(false))}
    </>
  );
}

/**
 * The question has a flag of its own inside the sheet. Cancelling it leaves the sheet open,
 * confirming closes both.
 */
function Actions({ open, close }: { open: boolean; close: () => void }) {
  const [asks, setAsks] = useState(false);
  return (
    <Sheet open={open} onClose={close} title="Очень длинное название чата, которое не поместится в одну строку">
      <SheetItem icon={<Icon of={Reply} size={20} />} label="Ответить" hint="Цитировать это сообщение в ответе" />
      <SheetItem icon={<Icon of={Pencil} size={20} />} label="Редактировать" disabled />
      <SheetItem icon={<Icon of={Trash2} size={20} />} label="Удалить" danger onClick={() => setAsks(true)} />
      <ConfirmDialog
        open={asks}
        danger
        title="Удалить сообщение?"
        description={'Оно исчезнет у всех.\nВернуть его нельзя.'}
        confirmLabel="Удалить"
        onConfirm={() => {
          // `Actions` stays mounted after the sheet closes, so without this reset `asks` would
          // still be true at the next opening.
          setAsks(false);
          close();
        }}
        onCancel={() => setAsks(false)}
      />
    </Sheet>
  );
}

/**
 * The first button leaves out the kind and so gets the default of `showNotice`.
 */
function Notices({ policy }: { policy: ToastPolicy }) {
  return (
    <>
      <Button onClick={() => showNotice('Загрузка начата')}>Сведение</Button>
      <Button onClick={() => showNotice('Скопировано', 'success')}>Успех</Button>
      <Button onClick={() => showNotice('Нет подключения к серверу', 'error')}>Ошибка</Button>
      <Toast policy={policy} />
    </>
  );
}

/**
 * `Строка 1` to `Строка 40`. The text is also the React key in the long list, so no two lines may
 * be equal.
 */
const lines = Array.from({ length: 40 }, (_, index) => `Строка ${index + 1}`);

export default showStates('Листы, окна, уведомления', {
  'Лист действий': () => <Opened>{(open, close) => <Actions open={open} close={close} />}</Opened>,
  'Длинный лист': () => (
    <Opened>
      {(open, close) => (
        <Sheet open={open} onClose={close} title="Участники" foot={<PrimaryBtn size="large">Пригласить</PrimaryBtn>}>
          {lines.map((line) => (
            <p key={line}>{line}</p>
          ))}
        </Sheet>
      )}
    </Opened>
  ),
  // Only the first four lines, joined into one text, as a contrast to the forty of the long list.
  Окно: () => (
    <Opened>
      {(open, close) => (
        <Sheet
          open={open}
          onClose={close}
          title="Забыли пароль?"
          foot={<PrimaryBtn onClick={close}>Понятно</PrimaryBtn>}
        >
          {lines.slice(0, 4).join(' ')}
        </Sheet>
      )}
    </Opened>
  ),
  Вопрос: () => (
    <Opened>
      {(open, close) => <ConfirmDialog open={open} title="Выйти из аккаунта?" onConfirm={close} onCancel={close} />}
    </Opened>
  ),
  'Занятый вопрос': () => (
    <Opened>
      {(open, close) => (
        <ConfirmDialog open={open} danger busy title="Удалить чат?" onConfirm={close} onCancel={close} />
      )}
    </Opened>
  ),
  'Уведомление на телефоне': () => <Notices policy={compactToast} />,
  'Уведомление на компьютере': () => <Notices policy={wideToast} />,
});
