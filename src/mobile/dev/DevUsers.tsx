import { KeyRound, Search, Trash2, X } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import type { User } from '../../../protocol/records';
import type { Phase } from '../../core/session/state';
import { findPeople } from '../../people/findPeople';
import { ConfirmDialog } from '../../widgets/kit/ConfirmDialog';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { Spinner } from '../../widgets/kit/Spinner';
import { TextField } from '../../widgets/kit/TextField';
import { showNotice } from '../../widgets/notices/notices';
import { PersonRow } from '../../widgets/people/PersonRow';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { DevPasswordSheet } from './DevPasswordSheet';
import css from './DevUsers.module.css';

/** All accounts of the server. The list is fetched each time it is shown. */
export function DevUsers() {
  const session = useSession();
  const { attempt } = useFrame();
  const ownId = useSessionState(({ user }) => user?.id);
  const [users, setUsers] = useState<User[]>([]);
  const [phase, setPhase] = useState<Phase>('loading');
  const [search, setSearch] = useState('');
  const [deleted, setDeleted] = useState<User | null>(null);
  const [isDeleting, setDeleting] = useState(false);
  const [passwordTarget, setPasswordTarget] = useState<User | null>(null);
  const found = findPeople(
    users.map((user) => ({ user })),
    search,
  );

  const load = useCallback(async () => {
    setPhase('loading');
    const isLoaded = await attempt(async () => setUsers(await session.getDevUsers()), 'Ошибка загрузки пользователей');
    setPhase(isLoaded ? 'ready' : 'failed');
  }, [attempt, session]);
  useEffect(() => void load(), [load]);

  const remove = async () => {
    if (!deleted) return;
    setDeleting(true);
    const isGone = await attempt(() => session.deleteDevUser(deleted.id), 'Ошибка удаления аккаунта');
    setDeleting(false);
    if (!isGone) return;
    showNotice(`Аккаунт @${deleted.username} удален`);
    setUsers((before) => before.filter(({ id }) => id !== deleted.id));
    setDeleted(null);
  };

  if (phase === 'failed')
    return (
      <ErrorLine className={css.error} onRetry={load}>
        Ошибка загрузки пользователей
      </ErrorLine>
    );
  if (phase === 'loading')
    return (
      <p className={css.note}>
        <Spinner size={16} /> Загрузка списка аккаунтов...
      </p>
    );
  if (users.length === 0) return <p className={css.note}>Пользователи не найдены</p>;
  return (
    <>
      <TextField
        className={css.search}
        placeholder="Поиск по имени или @username..."
        aria-label="Поиск по имени или @username"
        prefix={<Icon of={Search} size={20} />}
        suffix={
          search && (
            <IconButton size="small" icon={X} label="Очистить поиск пользователей" onClick={() => setSearch('')} />
          )
        }
        value={search}
        onChange={setSearch}
      />
      {found.length === 0 && <p className={css.note}>По запросу «{search.trim()}» аккаунты не найдены</p>}
      {found.map(({ user }) => (
        <DevUserRow
          key={user.id}
          user={user}
          isOwn={user.id === ownId}
          onDelete={setDeleted}
          onChangePassword={setPasswordTarget}
        />
      ))}
      <ConfirmDialog
        open={deleted !== null}
        danger
        busy={isDeleting}
        title={`Удалить аккаунт @${deleted?.username}?`}
        description="Это действие необратимо. Пользователь и его данные будут удалены с сервера."
        confirmLabel="Удалить аккаунт"
        onConfirm={remove}
        onCancel={() => setDeleted(null)}
      />
      {passwordTarget && <DevPasswordSheet user={passwordTarget} onClose={() => setPasswordTarget(null)} />}
    </>
  );
}

interface DevUserRowProps {
  user: User;
  isOwn: boolean;
  onDelete: (user: User) => void;
  onChangePassword: (user: User) => void;
}

function DevUserRow({ user, isOwn, onDelete, onChangePassword }: DevUserRowProps) {
  const { openUser } = useFrame();
  return (
    <PersonRow
      avatar={{ url: user.avatarUrl, name: user.displayName, online: user.online, size: 40 }}
      name={user.displayName}
      isDev={user.isDev}
      about={`@${user.username}`}
      onClick={() => openUser(user)}
      actions={
        isOwn ? (
          'Вы'
        ) : (
          <>
            <IconButton
              icon={KeyRound}
              label={`Сменить пароль @${user.username}`}
              data-qel-dev-password={user.username}
              onClick={() => onChangePassword(user)}
            />
            <IconButton
              danger
              icon={Trash2}
              label={`Удалить аккаунт @${user.username}`}
              onClick={() => onDelete(user)}
            />
          </>
        )
      }
    />
  );
}
