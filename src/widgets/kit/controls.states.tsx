/*
 * Gathers the small controls of the kit and the form fields into named groups for `showStates`,
 * each group drawing its controls in several looks side by side. Most groups are plain functions
 * that return fixed markup. Two are components with state of their own, so that typing, switching
 * and sliding have a visible effect. The groups share two layouts and a handler that does nothing;
 * no data passes from one group to another.
 */
import { AtSign, Eye, Lock, Mic, Phone, Play, Plus, Send, Trash2, X } from 'lucide-react';
import { useState } from 'react';
import { FieldLabel } from '../fields/FieldLabel';
import { Segments } from '../fields/Segments';
import { Select } from '../fields/Select';
import { Slider } from '../fields/Slider';
import { Switch } from '../fields/Switch';
import { TextArea } from '../fields/TextArea';
import { TextField } from '../fields/TextField';
import { Tick } from '../fields/Tick';
import { showStates } from '../gallery/states';
import { Badge } from './Badge';
import { Button } from './Button';
import { Card } from './Card';
import { Count } from './Count';
import { EmojiIcon } from './EmojiIcon';
import { ErrorLine } from './ErrorLine';
import { Icon } from './Icon';
import { IconButton } from './IconButton';
import { ListHead } from './ListHead';
import { Notice } from './Notice';
import { NotLoaded } from './NotLoaded';
import { PrimaryBtn } from './PrimaryBtn';
import { ProgressBar } from './ProgressBar';
import { Skeleton } from './Skeleton';
import { Spinner } from './Spinner';
import { Tag } from './Tag';
import { TypingDots } from './TypingDots';

/**
 * `as const` keeps values such as `'wrap'` as literal types. Widened to `string`, they would not
 * be accepted as a `style`.
 */
const row = { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 12 } as const;
/**
 * Limits the width to 420 px, so fields and cards don't stretch across a wide page.
 */
const column = { display: 'grid', gap: 12, maxWidth: 420 } as const;
/**
 * For controls that need a handler but should not change. A field with a fixed `value` and this
 * handler keeps its text whatever is typed, and `ErrorLine` draws its retry button only if it is
 * given a handler.
 */
const nothing = () => undefined;

/**
 * Calls `useState`, so it has to be rendered as a component. The invalid and the disabled field
 * have fixed values and stay outside that state.
 */
function Fields() {
  // Shared by the name field and the text area below: what is typed into one also appears in the
  // other.
  const [text, setText] = useState('');
  // Starts filled, so the password field shows masked characters from the beginning instead of an
  // empty box.
  const [password, setPassword] = useState('longenough');
  return (
    <div style={column}>
      <div>
        <FieldLabel htmlFor="demo-name" hint="(по нему вас найдут)" action={<button type="button">Забыли?</button>}>
          Имя
        </FieldLabel>
        <TextField
          id="demo-name"
          value={text}
          onChange={setText}
          placeholder="username"
          prefix={<Icon of={AtSign} size={20} />}
        />
      </div>
      <TextField
        aria-label="Пароль"
        type="password"
        value={password}
        onChange={setPassword}
        prefix={<Icon of={Lock} size={20} />}
        suffix={<IconButton icon={Eye} label="Показать пароль" />}
      />
      <TextField aria-label="С ошибкой" value="не то" onChange={nothing} invalid />
      <TextField aria-label="Выключено" value="" placeholder="Недоступно" onChange={nothing} disabled />
      <TextArea aria-label="О себе" placeholder="Несколько строк" value={text} onChange={setText} />
      <Select aria-label="Микрофон" icon={Mic}>
        <option>По умолчанию</option>
        <option>Внешний микрофон с очень длинным названием, которое не поместится</option>
      </Select>
    </div>
  );
}

/**
 * Each choice is kept in its own state, so changing one leaves the others as they are. The
 * disabled switch and the two ticks get fixed values instead.
 */
function Choices() {
  const [on, setOn] = useState(true);
  // The slider gets the bare number, and `valueText` is built from it anew at each render: 70
  // gives "70%".
  const [level, setLevel] = useState(70);
  // Has to equal the `value` of one of the segments, not its label: `middle` stands for "Сред".
  // The same holds for `tab` below.
  const [strength, setStrength] = useState('middle');
  const [tab, setTab] = useState('chats');
  return (
    <div style={column}>
      <Card>
        <Switch label="Шумоподавление" hint="Убирает шум вокруг голоса" checked={on} onChange={setOn} />
        <Switch label="Недоступно" checked={false} onChange={setOn} disabled />
        <Slider label="Сила" min={0} max={100} value={level} onChange={setLevel} valueText={`${level}%`} />
        <Segments
          label="Сила шумоподавления"
          segments={[
            { value: 'soft', label: 'Мягк' },
            { value: 'middle', label: 'Сред' },
            { value: 'full', label: 'Макс' },
          ]}
          value={strength}
          onChange={setStrength}
        />
      </Card>
      <Segments
        kind="tabs"
        fit="free"
        label="Разделы"
        segments={[
          { value: 'chats', label: 'Чаты', extra: <Count size="small" value={120} /> },
          { value: 'friends', label: 'Друзья', extra: <Count size="small" value={1} /> },
          { value: 'apps', label: 'Приложения' },
        ]}
        value={tab}
        onChange={setTab}
      />
      <div style={row}>
        <Tick checked />
        <Tick checked={false} />
      </div>
    </div>
  );
}

/**
 * The keys are the names of the groups, and each value draws one. `Fields` and `Choices` are
 * handed over uncalled, because their hooks need a component to belong to. Some cases rest on
 * defaults: `Count` has no `max` here, so 120 shows in full rather than as "99+", and the `Badge`
 * without a `tone` gets just its base class. `NotLoaded` has no `onRetry`, so its button goes to
 * `reloadPage` and is not idle like the one in `ErrorLine`.
 */
export default showStates('Кнопки, поля, мелочи', {
  // `PrimaryBtn` sets its own look, and a `Button` without one is raised. The busy button shows a
  // spinner in the place of an icon and is disabled, just as the last one is.
  Кнопки: () => (
    <div style={row}>
      <PrimaryBtn>Войти</PrimaryBtn>
      <Button icon={Plus}>Создать</Button>
      <Button look="danger" icon={Trash2}>
        Удалить
      </Button>
      <Button look="plain">Позже</Button>
      <Button size="small">Повторить</Button>
      <PrimaryBtn busy>Подождите…</PrimaryBtn>
      <Button disabled>Нельзя</Button>
    </div>
  ),
  'Кнопки-иконки': () => (
    <div style={row}>
      <IconButton icon={Phone} label="Позвонить" />
      <IconButton icon={Mic} label="Микрофон" pressed />
      <IconButton icon={X} label="Закрыть" size="small" />
      <IconButton icon={Play} label="Слушать" look="raised" solid />
      <IconButton icon={Send} label="Отправить" look="main" />
      <IconButton icon={Trash2} label="Удалить" look="raised" danger />
      <IconButton icon={Phone} label="Недоступно" disabled />
    </div>
  ),
  Поля: Fields,
  Выбор: Choices,
  'Числа и метки': () => (
    <div style={row}>
      <Count value={2} />
      <Count value={120} label="непрочитанных" />
      <Count value={3} tone="call" icon={Phone} />
      <Tag>BOT</Tag>
      <Badge tone="ready">Подключено</Badge>
      <Badge tone="missing">Токен не задан</Badge>
      <Badge>Не проверено</Badge>
      <span>
        <EmojiIcon text="🎤" icon={Mic} />
        Голосовое сообщение
      </span>
      <span>
        печатает
        <TypingDots />
      </span>
    </div>
  ),
  'Ещё загружается': () => (
    <div style={column}>
      <Spinner label="Загрузка" />
      <ProgressBar percent={64} label="Загрузка файла" />
      <div style={row}>
        <Skeleton round width={48} height={48} />
        <div style={{ flex: 1, display: 'grid', gap: 8 }}>
          <Skeleton width="45%" />
          <Skeleton width="80%" />
        </div>
      </div>
    </div>
  ),
  'Пусто и ошибка': () => (
    <div style={column}>
      <ListHead>
        Заявки <Count value={1} />
      </ListHead>
      <Notice icon={Send} title="Здесь пока тихо" action={<PrimaryBtn>Написать</PrimaryBtn>}>
        Найдите друга по <b>@username</b>
      </Notice>
      <ErrorLine onRetry={nothing}>Нет связи с сервером. Проверьте подключение к интернету.</ErrorLine>
      <NotLoaded />
    </div>
  ),
});
