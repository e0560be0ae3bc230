/*
 * Lists the server's accounts with a search and lets a developer open, delete or reset each of
 * them. The list, its filter and its loading phase come from one hook; the component adds which
 * account is about to be deleted and which gets a new password. The row buttons only set these
 * targets, and the dialog or sheet that follows does the work and clears its target.
 */
import { useCallback, useEffect, useState } from 'react';
import type { User } from '../../../protocol/records';
import { PersonRow } from '../../people/PersonRow';
import { AccountButtons } from '../../settings/developer/AccountButtons';
import { DevPasswordSheet } from '../../settings/developer/DevPasswordSheet';
import { useDevAccounts } from '../../settings/developer/useDevAccounts';
import { FilterField } from '../../widgets/fields/FilterField';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Spinner } from '../../widgets/kit/Spinner';
import { showFailure, showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';
import { ConfirmDialog } from '../../widgets/panels/ConfirmDialog';
import { useFrame } from '../frame';
import css from './DevUsers.module.css';

/** All accounts of the server. The list is fetched each time it is shown. */
export function DevUsers() {
  const { openUserProfile } = useFrame();
  // The full list decides whether the server has any accounts, while matches holds what the filter
  // leaves. They are kept apart so that a search without results still shows the search field.
  const { accounts, matches, phase, filter, setFilter, loadDevAccounts, deleteUserAccount } = useDevAccounts();
  const deletion = useAction();
  // Doubles as the open state of the confirmation: null means closed.
  const [deleteTarget, setDeleteTarget] = useState<User | null>(null);
  const [passwordTarget, setPasswordTarget] = useState<User | null>(null);

  // Serves both as the effect and as the retry handler. The braces matter: an effect must not
  // return a promise, as React takes a returned value for its cleanup.
  const load = useCallback(() => {
    loadDevAccounts().catch((error) => showFailure(error, 'Ошибка загрузки пользователей'));
  }, [loadDevAccounts]);
  useEffect(load, [load]);

  const remove = async () => {
    if (!deleteTarget) return;
    // The notice comes after the awaited deletion within the same attempt, so a rejected request
    // skips it.
    const isDeleted = await deletion.attempt(async () => {
      await deleteUserAccount(deleteTarget.id);
      showNotice(`Аккаунт @${deleteTarget.username} удален`, 'success');
    }, 'Ошибка удаления аккаунта');
    // After a failure the target stays set and the dialog stays open, so the person can try again
    // or cancel.
    if (isDeleted) setDeleteTarget(null);
  };

  // The phases are checked before the length, otherwise a list that is still loading or has failed
  // would be reported as a server without users.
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
  if (accounts.length === 0) return <p className={css.note}>Пользователи не найдены</p>;
  // The confirmation stays mounted and is switched by its open flag, which is why its title must
  // cope with a null target. The password sheet is mounted only while it has one, and so starts
  // afresh each time.
  return (
    <>
      <FilterField
        className={css.search}
        placeholder="Поиск по имени или @username..."
        label="Поиск по имени или @username"
        clearLabel="Очистить поиск пользователей"
        value={filter}
        onChange={setFilter}
      />
      {matches.length === 0 && <p className={css.note}>По запросу «{filter.trim()}» аккаунты не найдены</p>}
      {matches.map((user) => (
        <PersonRow
          key={user.id}
          avatar={{ url: user.avatarUrl, name: user.displayName, online: user.online, size: 40 }}
          name={user.displayName}
          isDev={user.isDev}
          about={`@${user.username}`}
          onClick={() => openUserProfile(user)}
          actions={<AccountButtons account={user} onChangePassword={setPasswordTarget} onDelete={setDeleteTarget} />}
        />
      ))}
      <ConfirmDialog
        open={deleteTarget !== null}
        danger
        busy={deletion.busy}
        title={`Удалить аккаунт @${deleteTarget?.username}?`}
        description="Это действие необратимо. Пользователь и его данные будут удалены с сервера."
        confirmLabel="Удалить аккаунт"
        onConfirm={remove}
        onCancel={() => setDeleteTarget(null)}
      />
      {passwordTarget && <DevPasswordSheet account={passwordTarget} onClose={() => setPasswordTarget(null)} />}
    </>
  );
}
