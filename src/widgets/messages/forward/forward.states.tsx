import { useState } from 'react';
import { normalizeMessage } from '../../../../protocol/message';
import type { Room, RoomType } from '../../../../protocol/records';
import { wait } from '../../../core/tools/wait';
import { showStates } from '../../gallery/states';
import { Button } from '../../kit/Button';
import { SessionProvider } from '../../session/SessionProvider';
import { standInSession } from '../../testing/standInSession';
import { ForwardModal } from './ForwardModal';

/**
 * Made once, outside the component, so that a render doesn't hand the provider another session.
 */
const session = standInSession();

/**
 * The name serves as the id as well, so names in one list must differ: the dialog uses ids as row
 * keys and to remember ticks.
 */
function room(name: string, type: RoomType): Room {
  return { id: name, type, name, displayName: name, displayAvatar: '' } as Room;
}

const rooms = [
  room('Ладога, июль', 'text'),
  room('Избранное', 'saved'),
  room('Марина Ветрова', 'dm'),
  room('Книжный клуб, который читает только очень длинные романы с очень длинными названиями', 'text'),
  ...Array.from({ length: 12 }, (_, index) => room(`Сосед ${index + 1}`, 'dm')),
];

const photo = { senderDisplayName: 'Марина Ветрова', type: 'file', fileName: 'Рассвет на Ладоге.jpg' };
const longText = { senderDisplayName: 'Лев', text: 'Выезд в субботу, в шесть утра, Ладожский вокзал. '.repeat(5) };
const poll = { senderUsername: 'lev', type: 'poll', pollData: { question: 'Где ночуем?', options: [] } };

function Forwarding({ message, to = rooms, fails = false }: { message: object; to?: Room[]; fails?: boolean }) {
  const [isOpen, setOpen] = useState(false);
  const forward = async (targets: Room[]) => {
    // Leaves time to see the dialog while it is busy.
    await wait(800);
    // Misses the last receiver: of three, two are reached and one stays ticked. A retry fails
    // again for that one. The dialog doesn't submit an empty choice, so there is a name for the
    // text.
    const missed = fails ? targets.slice(-1) : [];
    const failure = fails ? `Не удалось переслать в «${missed[0]?.name}». Нет подключения к серверу` : '';
    return { reached: targets.length - missed.length, missed, failure };
  };
  return (
    <SessionProvider session={session}>
      <Button onClick={() => setOpen(true)}>Открыть</Button>
      {isOpen && (
        <ForwardModal
          message={normalizeMessage(message)}
          rooms={to}
          currentRoomId="Ладога, июль"
          onClose={() => setOpen(false)}
          onForwardMany={forward}
        />
      )}
    </SessionProvider>
  );
}

/**
 * The last state offers a poll nothing but a direct chat, which can't take one, so the dialog
 * explains its empty list.
 */
export default showStates('Пересылка', {
  Файл: () => <Forwarding message={photo} />,
  'Длинный текст': () => <Forwarding message={longText} />,
  'Один чат недоступен': () => <Forwarding message={photo} fails />,
  'Некуда переслать опрос': () => <Forwarding message={poll} to={[room('Марина', 'dm')]} />,
});
