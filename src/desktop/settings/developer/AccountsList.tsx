/*
 * Lists the registered accounts with a filter, a reload button, and password change and deletion
 * for each. The accounts, the filter and the loading phase belong to the caller's `devAccounts`;
 * the only state kept here is the account whose password is being changed. Deletion asks through
 * the frame's confirm dialog, while the password sheet is drawn by this component. `phase` decides
 * between the spinner, the error line and the note for an empty list.
 */
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import type { User } from '../../../../protocol/records';
import { PersonRow } from '../../../people/PersonRow';
import { AccountButtons } from '../../../settings/developer/AccountButtons';
import { DevPasswordSheet } from '../../../settings/developer/DevPasswordSheet';
import type { DevAccounts } from '../../../settings/developer/useDevAccounts';
import { FilterField } from '../../../widgets/fields/FilterField';
import { Button } from '../../../widgets/kit/Button';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { Icon } from '../../../widgets/kit/Icon';
import { Spinner } from '../../../widgets/kit/Spinner';
import { showFailure, showNotice } from '../../../widgets/notices/notices';
import { useFrame } from '../../frame';
import css from './AccountsList.module.css';

const DELETION_FAILED = { refused: 'Ошибка удаления пользователя', unreachable: 'Ошибка соединения с сервером' };

/** The list shows a failure by its phase; the details go to the console. */
export function refreshAccounts(load: DevAccounts['loadDevAccounts']): void {
  // Callers may ignore the outcome, because a rejection ends here instead of going unhandled. The
  // braces matter as well: an effect returns the result of this function to React, which accepts
  // only undefined or a cleanup function, not a promise.
  load().catch((error) => console.error('Could not load the accounts', error));
}

export function AccountsList({ devAccounts }: { devAccounts: DevAccounts }) {
  const { accounts, matches, phase, filter, setFilter, loadDevAccounts, deleteUserAccount } = devAccounts;
  const { confirm } = useFrame();
  // Holds the account object itself, and closing compares it by identity. If the sheet for A is
  // closed during a save and B's is opened, A's late close call finds B here and leaves it alone.
  const [passwordTarget, setPasswordTarget] = useState<User | null>(null);
  // Spaces alone are no filter. With a real one the heading counts both, as in '3 из 12';
  // otherwise it gives a single number.
  const isFiltered = filter.trim() !== '';
  const isLoading = phase === 'loading';

  const confirmDeletion = ({ id, username }: User) =>
    confirm({
      title: `Удалить аккаунт @${username}?`,
      description: 'Это действие необратимо. Все данные и сессии пользователя будут удалены.',
      confirmLabel: 'Удалить',
      // The promise is returned to the dialog. Since `then` gets both handlers, a failed deletion
      // is turned into a notice and the returned promise still fulfils. The second handler does
      // not cover an error thrown by the first.
      onConfirm: () =>
        deleteUserAccount(id).then(
          () => showNotice(`Аккаунт @${username} удалён`),
          (error) => showFailure(error, DELETION_FAILED),
        ),
    });
  // A save that ends after its dialog was closed must not close the dialog of another account.
  const closePasswordDialog = () => setPasswordTarget((now) => (now === passwordTarget ? null : now));

  // After a failed load the error line stands above whatever accounts `matches` still holds. The
  // note for an empty list needs 'ready', so a failure does not read as having no users.
  return (
    <div className={css.accounts}>
      <header className={css.head}>
        <h3>
          Зарегистрированные аккаунты ({isFiltered ? `${matches.length} из ${accounts.length}` : matches.length}):
        </h3>
        <Button look="plain" size="small" onClick={() => refreshAccounts(loadDevAccounts)}>
          <Icon of={RefreshCw} size={16} className={isLoading ? css.turning : undefined} />
          Обновить
        </Button>
      </header>
      <FilterField
        size="small"
        placeholder="Поиск друга..."
        label="Поиск пользователей"
        clearLabel="Очистить поиск пользователей"
        value={filter}
        onChange={setFilter}
      />
      {phase === 'failed' && <ErrorLine>Ошибка загрузки пользователей</ErrorLine>}
      {phase === 'ready' && matches.length === 0 && (
        <p className={css.note}>{isFiltered ? 'По запросу пользователи не найдены' : 'Пользователи не найдены'}</p>
      )}
      {isLoading ? (
        <p className={css.note}>
          <Spinner size={16} /> Загрузка списка пользователей...
        </p>
      ) : (
        <ul className={css.list}>
          {matches.map((account) => (
            <li key={account.id}>
              <PersonRow
                disabled
                avatar={{ url: account.avatarUrl, name: account.displayName, size: 40 }}
                name={account.displayName}
                isDev={account.isDev}
                about={`@${account.username}`}
                actions={
                  <AccountButtons account={account} onChangePassword={setPasswordTarget} onDelete={confirmDeletion} />
                }
              />
            </li>
          ))}
        </ul>
      )}
      {passwordTarget && <DevPasswordSheet account={passwordTarget} onClose={closePasswordDialog} />}
    </div>
  );
}
