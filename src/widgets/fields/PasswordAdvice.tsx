import css from './PasswordAdvice.module.css';

/** Stands below the field in which somebody chooses a password. That field names its id as `aria-describedby`. */
export function PasswordAdvice({ id }: { id: string }) {
  return (
    <small id={id} className={css.advice}>
      Лучше несколько слов: короткий пароль сервер может подобрать.
    </small>
  );
}
