/*
 * Feeds a page of sample pieces with made-up data: three birds served through a slides source,
 * three groups, and two small files on the device. The birds are loaded first when the page
 * starts, and the entries of the navigation bar are later derived from that same source, so slides
 * and bar share one list. The files exist only as long as the page does: they are written on start
 * and their folder is removed at the end.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreSwipeSlidesItemsManager } from '@core/classes/items-management/swipe-slides-items-manager';
import { CoreSwipeSlidesItemsManagerSource } from '@core/classes/items-management/swipe-slides-items-manager-source';
import type { NavigationBarItem } from '@core/components/navigation-bar/navigation-bar';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { type CoreSplitViewComponent, CoreSplitViewMode } from '@core/components/split-view/split-view';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import type { ActivityGroupInfo } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
// The compiler finds what is in an array only by the way to its file.
import { CoreSharedModule } from '../../../../shared.module';

const FOLDER = 'kit';

interface Bird {
    id: string;
    name: string;
    about: string;
}

/**
 * The birds are fixed, so loading them needs neither a site nor a network. Their ids tell the
 * slides apart and have to stay unique. The snipe's text is repeated six times, which puts one
 * long slide between two short ones.
 */
class BirdsSource extends CoreSwipeSlidesItemsManagerSource<Bird> {
    getItemId({ id }: Bird): string {
        return id;
    }

    protected async loadItems(): Promise<Bird[]> {
        return [
            { id: 'heron', name: 'Heron', about: 'stands in the water and waits.' },
            { id: 'snipe', name: 'Snipe', about: 'is heard more often than seen. '.repeat(6) },
            { id: 'teal', name: 'Teal', about: 'is the smallest duck of the pond.' },
        ];
    }
}

/** The pieces that pages are made of. */
@Component({
    selector: 'core-kit-page-parts',
    imports: [BASIC_PARTS, CoreSharedModule, LIST_PARTS],
    templateUrl: './page-parts.html',
    styleUrl: './kit.scss',
    host: { style: 'display: contents' },
})
export class CoreKitPagePartsComponent implements OnInit, OnDestroy {
    protected readonly birds = new CoreSwipeSlidesItemsManager(new BirdsSource());
    protected places: NavigationBarItem<Bird>[] = [];
    protected readonly groupInfo: ActivityGroupInfo = {
        defaultGroupId: 1,
        canAccessAllGroups: true,
        separateGroups: true,
        visibleGroups: false,
        groups: [
            { id: 0, name: 'All participants' },
            { id: 1, name: 'Monday group' },
            { id: 2, name: 'Friday group' },
        ],
    };
    /**
     * Has to be the id of one of the groups above; 1 is the Monday group, the same as the default.
     */
    protected groupId = 1;
    protected files: FileEntry[] = [];

    /**
     * The files are written one after the other, and the list is set only when both exist, so the
     * page never holds half of it. If a step fails, the list stays empty.
     */
    async ngOnInit(): Promise<void> {
        await this.birds.getSource().load();
        this.files = [
            await CoreFile.writeFile(`${FOLDER}/Lesson.html`, '<h2>A lesson</h2><p>from the device.</p>'),
            await CoreFile.writeFile(`${FOLDER}/Notes to be renamed or deleted.txt`, 'Notes'),
        ];
    }

    /**
     * Takes the whole folder away, including whatever was renamed or added in it meanwhile.
     * Angular doesn't wait for the promise.
     */
    async ngOnDestroy(): Promise<void> {
        await CoreFile.removeDir(FOLDER);
    }

    /**
     * Builds all entries anew, with the one at the index as current: 1 gives heron false, snipe
     * true, teal false. An index outside the list marks none, and before the birds are loaded the
     * result is empty.
     */
    protected showPlace(index: number): void {
        this.places = (this.birds.getSource().getItems() ?? []).map((bird, place) => ({
            item: bird,
            title: bird.name,
            current: place === index,
            enabled: true,
        }));
    }

    /** A phone has room for one side, and opens items as pages of their own elsewhere. */
    protected getMode({ outletActivated }: CoreSplitViewComponent): CoreSplitViewMode | undefined {
        // On a tablet no mode is imposed.
        if (CoreScreen.isTablet) {
            return undefined;
        }

        return outletActivated ? CoreSplitViewMode.CONTENT_ONLY : CoreSplitViewMode.MENU_ONLY;
    }

    protected async open(bird = ''): Promise<void> {
        await CoreNavigator.navigate(`/kit/${bird}`);
    }
}
