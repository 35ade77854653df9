using System.Collections.Generic;

namespace System.Windows {

delegate void PropertyChangedCallback(object target, DependencyPropertyChangedEventArgs change);

struct DependencyPropertyChangedEventArgs {
    public DependencyProperty Property { get; internal set; }
    public object OldValue { get; internal set; }
    public object NewValue { get; internal set; }
}

/// What an object keeps beside its own fields, with a default and a word when it changes.
public sealed class DependencyProperty {
    readonly PropertyChangedCallback m_changed;

    DependencyProperty(string name, Type type, object default_value, PropertyChangedCallback changed) {
        Name = name;
        PropertyType = type;
        DefaultValue = default_value;
        m_changed = changed;
    }

    public string Name { get; }
    public Type PropertyType { get; }
    public object DefaultValue { get; }

    internal static DependencyProperty Register(string name, Type type, object default_value, PropertyChangedCallback changed) {
        return new DependencyProperty(name, type, default_value, changed);
    }

    /// The values of one object.
    internal struct Values {
        Dictionary<DependencyProperty, object> m_values;

        internal object Get(DependencyProperty property) {
            object value;
            return m_values != null && m_values.TryGetValue(property, out value) ? value : property.DefaultValue;
        }

        /// The first value counts as a change, even if it is the default.
        internal void Set(object target, DependencyProperty property, object value) {
            m_values = m_values ?? new Dictionary<DependencyProperty, object>();
            object old;
            if (m_values.TryGetValue(property, out old) && Equals(old, value))
                return;
            m_values[property] = value;
            property.m_changed(target, new DependencyPropertyChangedEventArgs {
                Property = property, OldValue = old ?? property.DefaultValue, NewValue = value
            });
        }
    }
}

}
