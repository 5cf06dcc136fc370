import { readText, writeText } from '../../core/storage';
import { chineseOfLaterKeys, spanish } from './spanish';

export type Language = 'zh' | 'es';

const stored = 'varno-site-language';
const tags: Record<Language, string> = { zh: 'zh-CN', es: 'es-AR' };

const translated = (): NodeListOf<HTMLElement> => document.querySelectorAll('[data-i18n]');

/** The language that the visitor reads the page in. */
export class SiteLanguage {
  current: Language = readText(stored) === 'es' ? 'es' : 'zh';
  private readonly chinese = new Map(Object.entries(chineseOfLaterKeys));

  constructor(private readonly onChange: (language: Language) => void) {
    for (const element of translated()) this.chinese.set(element.dataset.i18n ?? '', element.textContent ?? '');
  }

  apply(language: Language): void {
    this.current = language;
    document.documentElement.lang = tags[language];
    this.writeTexts();
    for (const key of document.querySelectorAll<HTMLElement>('[data-language-toggle]')) {
      key.textContent = language === 'es' ? '中文' : 'Español';
      key.lang = tags[language === 'es' ? 'zh' : 'es'];
    }
    // Whoever forbids the page to keep anything is asked again at the next visit.
    writeText(stored, language);
    this.onChange(language);
  }

  /** Also after an element was given another text key. */
  writeTexts(): void {
    for (const element of translated()) {
      const key = element.dataset.i18n ?? '';
      const chinese = this.chinese.get(key) ?? '';
      element.textContent = this.current === 'es' ? (spanish[key] ?? chinese) : chinese;
    }
  }
}
