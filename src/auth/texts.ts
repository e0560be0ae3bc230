/** Where the two sign-in screens differ in words. */
export interface FieldTexts {
  /**
   * Holds the wording of the compact and the wide sign-in screen as plain constants. Both field
   * sets fill `FieldTexts`, which the credential fields take as `texts`, while the paragraphs
   * about a lost password form one list per screen. The wide screen uses each paragraph as its own
   * React key, so no two in that list may be equal.
   */
  username: string;
  /**
   * Left out by the compact set, whose label then gets no hint.
   */
  usernameHint?: string;
  displayName: string;
  /**
   * Only a placeholder: a name left empty is sent as an empty string, not as this example.
   */
  displayNameExample: string;
  passwordExample: string;
}

export const compactFields: FieldTexts = {
  username: 'Уникальный @username',
  displayName: 'Имя (ник)',
  displayNameExample: 'Ваше имя (ник)',
  passwordExample: 'Пароль',
};

/**
 * The dots are a placeholder too, so an empty password is still refused.
 */
export const wideFields: FieldTexts = {
  username: 'Уникальный @username',
  usernameHint: '(по нему вас смогут найти друзья)',
  displayName: 'Отображаемое имя (как вас видят в чате)',
  displayNameExample: 'Например: Анна Морозова',
  passwordExample: '••••••••',
};

/** Why a lost password cannot be sent by mail. */
export const lostPassword = {
  compact: [
    'В QEL используется сквозное шифрование (Zero-Knowledge E2EE): сервер не хранит ваш пароль и не может восстановить его по почте или SMS.',
    'Если пароль утерян, обратитесь к администратору (Разработчику) сервера — он сможет задать новый пароль для вашего аккаунта без старого пароля.',
    'После сброса пароля администратором ключи групповых чатов автоматически восстановятся от других участников онлайн, но прежняя история личных сообщений (ЛС) станет недоступна из-за смены личного ключа.',
  ],
  wide: [
    'В QEL используется сквозное шифрование (Zero-Knowledge E2EE): сервер не хранит ваш пароль и не может отправить код сброса по почте или SMS.',
    'Если пароль утерян, обратитесь к администратору (Разработчику) вашего сервера — он сможет задать новый пароль для вашего аккаунта без знания старого.',
    'После сброса администратором ключи групповых чатов автоматически восстановятся от других участников онлайн, но прежняя история личных сообщений (ЛС) станет недоступна из-за смены личного ключа.',
  ],
};
