import { Services } from '../../core/services';
import { isKeyOfField } from '../../ui/keys/fieldKeys';

const NUMBER_PART = /^[\d.,-]$/;

/** A number that the user types before its field is there: it waits, and the Enter behind it too. */
export class EarlyTyping {
  text = '';
  isConfirmed = false;

  constructor() {
    window.addEventListener('keydown', this.#take, true);
  }

  end(): void {
    window.removeEventListener('keydown', this.#take, true);
  }

  readonly #take = (event: KeyboardEvent): void => {
    if (isKeyOfField(event) || event.ctrlKey || event.metaKey || event.altKey || !this.#add(event.key)) return;
    event.preventDefault();
    event.stopPropagation();
    Services.hotKeysService.blockKeyUpEvent(event);
  };

  #add(key: string): boolean {
    if (!this.isConfirmed && NUMBER_PART.test(key)) this.text += key;
    else if (this.text === '') return false;
    else if (key === 'Backspace') this.text = this.text.slice(0, -1);
    else if (key === 'Enter') this.isConfirmed = true;
    else return false;
    return true;
  }
}
