/*
 * Offers the form that creates a room, with a name and a choice of who controls playback. Both
 * values are written to the party store on each change and read back from it, so createParty needs
 * no arguments and the form can be unmounted without losing them. The session supplies only the
 * user's name for the placeholder.
 */
import { Plus } from 'lucide-react';
import type { ChangeEvent, FormEvent } from 'react';
import { MAX_PARTY_NAME_LENGTH } from '../../../../../protocol/media/party';
import { Select } from '../../../../widgets/fields/Select';
import { TextField } from '../../../../widgets/fields/TextField';
import { Button } from '../../../../widgets/kit/Button';
import { classes } from '../../../../widgets/kit/classes';
import { useSessionState } from '../../../../widgets/session/SessionProvider';
import { useParty } from '../../useParty';
import { watchParty } from '../../watchParty';
import { HallPicture } from './HallPicture';
import css from './NewPartyForm.module.css';

/**
 * The parent decides through isMainAction whether the submit button is the prominent one, so that
 * it need not compete with other buttons on the same screen.
 */
export function NewPartyForm({ compact, isMainAction }: { compact: boolean; isMainAction: boolean }) {
  // Used only in the placeholder, as in "Кинозал Анна". It is not written to the store as the
  // room's name.
  const ownName = useSessionState(({ user }) => user?.displayName ?? '');
  const name = useParty((state) => state.newPartyName);
  const mode = useParty((state) => state.newPartyMode);
  const isCreating = useParty((state) => state.creating);

  // A select gives a plain string, so it is narrowed here: "host_only" is kept and anything else
  // becomes "all".
  const chooseMode = ({ target }: ChangeEvent<HTMLSelectElement>) =>
    watchParty.setView({ newPartyMode: target.value === 'host_only' ? 'host_only' : 'all' });
  const create = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would reload the page.
    event.preventDefault();
    void watchParty.createParty();
  };

  return (
    <form className={classes(css.form, compact && css.compact)} onSubmit={create}>
      <HallPicture className={css.picture} />
      <div className={css.fields}>
        <h2>Создать новую комнату</h2>
        <TextField
          dir="auto"
          value={name}
          onChange={(newPartyName) => watchParty.setView({ newPartyName })}
          maxLength={MAX_PARTY_NAME_LENGTH}
          autoCapitalize="sentences"
          placeholder={`Кинозал ${ownName}`}
          aria-label="Название комнаты"
          data-qel-wp-create-name="true"
        />
        <Select value={mode} onChange={chooseMode} aria-label="Режим управления" data-qel-wp-create-mode="true">
          <option value="all">Управляют все</option>
          <option value="host_only">Только хост (с запросом паузы)</option>
        </Select>
        <Button
          type="submit"
          look={isMainAction ? 'primary' : 'raised'}
          icon={Plus}
          busy={isCreating}
          data-qel-wp-create-btn="true"
        >
          {isCreating ? 'Создание...' : 'Создать комнату'}
        </Button>
      </div>
    </form>
  );
}
