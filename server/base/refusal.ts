/** A refusal: the client shows its text to the person as it stands. */
export class Refusal extends Error {
  readonly status: number;
  /** Further fields of the answer. */
  readonly details: object;

  constructor(status: number, text: string, details: object = {}) {
    super(text);
    this.status = status;
    this.details = details;
  }
}

export const badRequest = (text = 'Неверный запрос') => new Refusal(400, text);
export const forbidden = (text = 'Недостаточно прав') => new Refusal(403, text);
export const notFound = (text = 'Не найдено') => new Refusal(404, text);
export const clash = (text: string) => new Refusal(409, text);
export const tooLarge = (text: string) => new Refusal(413, text);
export const bodyTooLarge = () => tooLarge('Слишком большой запрос');
export const tooManyAtOnce = () => new Refusal(429, 'Слишком много действий сразу. Подождите немного.');

/** Only for a token that isn't valid: the client wipes its keys on it. */
export const unauthorized = (text = 'Сеанс завершён. Войдите снова.') => new Refusal(401, text);

const NO_SPACE = ['ENOSPC', 'EDQUOT', 'SQLITE_FULL'];

export const isDiskFull = (error: unknown) => NO_SPACE.includes((error as { code?: string }).code ?? '');

/** What people read about an error of the server's own. */
export function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  if (isDiskFull(error)) return new Refusal(507, 'На сервере закончилось место');
  return new Refusal(500, 'Ошибка сервера. Попробуйте ещё раз.');
}
