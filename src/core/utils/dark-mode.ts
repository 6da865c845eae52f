import { distinctUntilChanged, Observable, share, skip } from 'rxjs';

/** Emits whenever the app has changed between light and dark: true for dark. */
export const darkModeChanges = new Observable<boolean>(subscriber => {
    const root = document.documentElement;
    const update = (): void => subscriber.next(root.classList.contains('dark'));
    const observer = new MutationObserver(update);

    observer.observe(root, { attributeFilter: ['class'] });
    update();

    return () => observer.disconnect();
}).pipe(distinctUntilChanged(), skip(1), share());
