import { deriveAuthPassword } from '../../../protocol/crypto/derive';
import type { User } from '../../../protocol/records';
import { normalizeUsers } from '../../../protocol/user';
import { Failure, namingStatus, ServerRefusal } from '../../core/failure';
import { requireOwnId } from '../../core/session/ownRecord';
import { perSession } from '../../core/session/perSession';
import type { OwnRecordAnswer, Session } from '../../core/session/session';

/** The developer role, and what it allows with other people's accounts. The server checks the right to each. */
export interface Administration {
  /** Asks for the role with the code that the server was started with. */
  activateDev(code: string): Promise<void>;
  getDevUsers(): Promise<User[]>;
  deleteDevUser(userId: string): Promise<void>;
  devResetUserPassword(userId: string, newPassword: string): Promise<void>;
}

export const administrationOf = perSession(createAdministration);

function createAdministration(session: Session): Administration {
  const { server } = session.environment;
  const ownId = () => requireOwnId(session);
  const pathOf = (userId: string) => `/api/dev/users/${encodeURIComponent(userId)}`;

  return {
    activateDev: async (code) => {
      const request = server.apiFetch<OwnRecordAnswer>('/api/dev/activate', { userId: ownId(), code });
      if (!(await session.changeOwnRecord(request))) throw new Failure('Ошибка сервера');
    },
    getDevUsers: async () => {
      const query = new URLSearchParams({ userId: ownId() });
      const { users } = await server.apiFetch(`/api/dev/users?${query}`);
      return normalizeUsers(users);
    },
    deleteDevUser: async (userId) => {
      const query = new URLSearchParams({ userId: ownId() });
      await server.apiFetch(`${pathOf(userId)}?${query}`, undefined, 'DELETE').catch((error) => {
        // The account is gone already: an earlier answer was lost, or another developer was faster.
        if (!(error instanceof ServerRefusal && error.status === 404)) throw error;
      });
    },
    devResetUserPassword: async (userId, newPassword) => {
      const newAuthHash = await deriveAuthPassword(newPassword);
      const request = server.apiFetch(`${pathOf(userId)}/password`, { newAuthHash });
      await namingStatus(request, 'Не удалось сменить пароль');
    },
  };
}
