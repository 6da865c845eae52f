import { Component } from '@angular/core';

/** A course's sections and activities. */
@Component({ selector: 'core-course-contents-page', template: '' })
export class CoreCourseContentsPage {}
