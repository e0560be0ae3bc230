/** Where the layouts treat a call differently. The one `VoiceEngine` reads this record. */
export interface CallPolicy {
  /** Muted and deafened outlive the call, as a choice for the next one. */
  keepsChoices: boolean;
  /** A problem stays in the call view's error line. Otherwise it is a toast, and the line clears after a while. */
  keepsProblems: boolean;
  /** A recording that the end of the call cut short is named after the room, as any other. */
  namesLastRecording: boolean;
  texts: CallTexts;
}

export interface CallTexts {
  joinFailed: string;
  /** The call goes on without a microphone. */
  listenOnly: string;
  cannotUnmute: string;
  cannotTest: string;
  inputFailed: string;
  /** After it stands where the file went. */
  recordingSaved: (place: string, fileName: string) => string;
}

export const compactCalls: CallPolicy = {
  keepsChoices: false,
  keepsProblems: false,
  namesLastRecording: false,
  texts: {
    joinFailed: 'Ошибка подключения к голосовому каналу',
    listenOnly: 'Микрофон недоступен — вы в режиме прослушивания.',
    cannotUnmute: 'Нет доступа к микрофону — вы в режиме прослушивания',
    cannotTest: 'Микрофон не подключён — выберите рабочий микрофон для теста',
    inputFailed: 'Не удалось переключить микрофон',
    recordingSaved: (place) => place || 'Запись звонка сохранена',
  },
};

export const wideCalls: CallPolicy = {
  keepsChoices: true,
  keepsProblems: true,
  namesLastRecording: true,
  texts: {
    joinFailed: 'Ошибка подключения к голосовому каналу.',
    listenOnly: 'Микрофон недоступен — вы подключены в режиме прослушивания (слышите всех участников).',
    cannotUnmute: 'Нет доступа к микрофону — вы в режиме прослушивания.',
    cannotTest: 'Микрофон не подключён — выберите рабочий микрофон для теста.',
    inputFailed: 'Не удалось переключить микрофон. Проверьте подключение и права доступа.',
    recordingSaved: (_place, fileName) => `Запись звонка сохранена: ${fileName}`,
  },
};
