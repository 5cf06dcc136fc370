import { $ } from '../../core/dom';

const answerAfter = 2000;

/** The page grants nothing: it reads neither field, sends nothing, and answers everyone alike. */
export function startAccessPage(): void {
  const submit = $<HTMLButtonElement>('#submit');
  const message = $('#message');
  const password = $<HTMLInputElement>('#password');
  if (!submit || !message || !password) return;
  submit.addEventListener('click', () => {
    submit.disabled = true;
    message.hidden = true;
    setTimeout(() => {
      password.value = '';
      message.textContent = '无法验证访问资料，请联系服务管理员。';
      message.hidden = false;
      submit.disabled = false;
    }, answerAfter);
  });
}
